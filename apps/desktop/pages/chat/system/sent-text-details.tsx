import { manifestForKind } from '@ostral/action-cards-core/manifest';
import { inMailMarkdown } from '@ostral/core/markdown/standard-markdown';
import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { cn } from '../../ui/cn';
import { SYSTEM_PANEL } from './system-row';

export type SentCardEntry = Extract<SystemEntry<'action_card_resolution'>, { resolution: 'executed' }>;

/** A row that opens to show the text below it. */
export function RowDetails({ row, children }: { row: ReactNode; children: ReactNode }) {
  return (
    <details className="group/sent">
      <summary className="focus-ring flex cursor-pointer list-none *:min-w-0 items-center gap-1 rounded-sm text-muted-foreground hover:text-foreground">
        {row}
        <ChevronRight className="size-3.5 shrink-0 transition-transform group-open/sent:rotate-90" />
      </summary>
      <div dir="auto" className={cn(SYSTEM_PANEL, 'wrap-anywhere mt-1 mb-2 select-text')}>
        {children}
      </div>
    </details>
  );
}

interface SentTextDetailsProps {
  entry: SystemEntry<'action_card_resolution'>;
  /** The row that opens them. */
  children: ReactNode;
}

/** What went out, or was dismissed, as it was by then: the agent's draft further up may say something else. */
export function SentTextDetails({ entry: { action_kind, header, message }, children }: SentTextDetailsProps) {
  if (!header && !message) return children;
  // Only a mail's editor writes Markdown.
  const isMarkdown = manifestForKind(action_kind)?.shape === 'email';
  return (
    <RowDetails row={children}>
      {header && <p className="mb-2 whitespace-pre-wrap text-muted-foreground text-xs last:mb-0">{header}</p>}
      {message &&
        (isMarkdown ? (
          <MarkdownRenderer writtenIn="mail">{inMailMarkdown(message)}</MarkdownRenderer>
        ) : (
          <p className="whitespace-pre-wrap">{message}</p>
        ))}
    </RowDetails>
  );
}
