/*
 * Shows a link as a button that opens its URL through the platform actions, and offers the same
 * button as a link renderer for Markdown text.
 */
import { ExternalLink } from 'lucide-react';
import type { ReactNode } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { classifyLinkApp } from './link-app';

export function BriefLinkButton({ url, children }: { url: string; children: ReactNode }) {
  const { onOpenUrl } = usePlatformActionsContext();
  // Without a handler the children are returned bare, so the text stays readable but there is
  // nothing to click.
  if (!onOpenUrl) return children;
  return (
    <button
      type="button"
      title={url}
      data-link-app={classifyLinkApp(url)}
      className="cursor-pointer rounded-sm text-left underline decoration-foreground/25 underline-offset-2 hover:decoration-foreground"
      onClick={() => onOpenUrl(url)}
    >
      {children}
      <ExternalLink className="ml-0.5 inline size-[11px] align-baseline text-muted-foreground" />
    </button>
  );
}

export const renderBriefLink = (url: string, content: ReactNode) => (
  <BriefLinkButton url={url}>{content}</BriefLinkButton>
);
