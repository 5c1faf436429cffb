/*
 * Draws a finished file or link as one row with an icon, texts and buttons. The card branches on
 * the artifact's variant, works out texts and callbacks, and hands them to a layout that knows
 * nothing of artifacts. Which buttons appear depends on the actions the platform offers: a missing
 * callback takes its button away instead of leaving a dead one.
 */
import type { WorkResultArtifact } from '@ostral/core/work-results/work-result';
import { recognizeWorkResultLink } from '@ostral/core/work-results/work-result-link';
import { FolderOpen, Globe } from 'lucide-react';
import type { ReactNode } from 'react';
import type { PlatformActions } from '../../../platform/platform-actions';
import { useFolderLabel } from '../../../platform/use-folder-label';
import { CopyButton } from '../../../rich-content/frame/copy-button';
import { useLaterChange } from '../../../rich-content/written-at';
import { Button } from '../../../ui/button';
import { IconButton } from '../../../ui/icon-button';
import { describeFileType } from './describe-file-type';

interface WorkResultCardLayoutProps {
  icon: ReactNode;
  title: string;
  /** The path or the address. */
  place: string;
  subtitle: string;
  summary?: string;
  /**
   * Copies the address of a link or reveals a file. It is undefined for a file when the platform
   * has no reveal action.
   */
  secondaryAction: ReactNode;
  onOpen?: () => void;
}

function WorkResultCardLayout({
  icon,
  title,
  place,
  subtitle,
  summary,
  secondaryAction,
  onOpen,
}: WorkResultCardLayoutProps) {
  return (
    <div
      data-component="work-result-card"
      className="flex w-full items-center gap-3 rounded-xl bg-card p-3 shadow-minimal"
    >
      <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-muted *:size-5">{icon}</span>
      <div className="min-w-0 flex-1">
        <p title={place} className="truncate font-medium text-base">
          {title}
        </p>
        <p className="wrap-anywhere line-clamp-3 text-muted-foreground text-xs" title={summary}>
          {summary ? `${subtitle} · ${summary}` : subtitle}
        </p>
      </div>
      <div className="flex items-center gap-1.5">
        {secondaryAction}
        {onOpen && (
          <Button size="sm" variant="outline" onClick={onOpen}>
            Open
          </Button>
        )}
      </div>
    </div>
  );
}

interface WorkResultCardProps {
  artifact: WorkResultArtifact;
  actions: Pick<PlatformActions, 'onOpenFile' | 'onRevealInFinder' | 'onOpenUrl' | 'onReadFileStats'>;
}

/** A finished deliverable: a file or a link. */
export function WorkResultCard({ artifact, actions }: WorkResultCardProps) {
  const { onOpenFile, onRevealInFinder, onOpenUrl } = actions;
  // This path is for display and prefers the original one, while opening, revealing and the file
  // type go by `filePath`. Both variants pass through here because the hooks below must run in the
  // same order on each render, so the early return for links has to stay after them.
  const path = artifact.variant === 'file' ? (artifact.originalPath ?? artifact.filePath) : '';
  const folder = useFolderLabel(path);
  // By the user, or by the next run of an automation, whose report may have the same name.
  const changed = useLaterChange(artifact.variant === 'file' ? artifact.filePath : undefined, actions);
  // A title of blanks becomes empty here, so the `||` in both branches falls back to the address
  // or the file name.
  const title = artifact.title?.trim();
  if (artifact.variant === 'link') {
    const { url, summary } = artifact;
    return (
      <WorkResultCardLayout
        icon={<Globe className="text-muted-foreground" />}
        title={title || url}
        place={url}
        subtitle={recognizeWorkResultLink(url).serviceLabel}
        summary={summary}
        secondaryAction={<CopyButton content={url} title="Copy link" />}
        onOpen={onOpenUrl && (() => onOpenUrl(url))}
      />
    );
  }
  // The fallback title drops all up to the last slash or backslash, so `C:\out\report.pdf` gives
  // `report.pdf`. Parts of the subtitle that have no value are filtered out before joining, which
  // leaves no stray dots.
  const { filePath, summary } = artifact;
  const { label, icon: Icon, colorClass } = describeFileType(filePath);
  return (
    <WorkResultCardLayout
      icon={<Icon className={colorClass} />}
      title={title || path.replace(/^.*[\\/]/, '')}
      place={path}
      subtitle={[label, changed && `Changed ${changed}`, folder].filter(Boolean).join(' · ')}
      summary={summary}
      secondaryAction={
        onRevealInFinder && (
          <IconButton label="Reveal in folder" onClick={() => onRevealInFinder(filePath)}>
            <FolderOpen />
          </IconButton>
        )
      }
      onOpen={onOpenFile && (() => onOpenFile(filePath))}
    />
  );
}
