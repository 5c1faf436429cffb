/*
 * Draws one change to a file as a card. A failed change shows only its error; any other shows its
 * path as a button that opens the file, and the diff below. The same ref sits on both forms, so a
 * focused card is scrolled to even if its change failed.
 */
import type { FileDiff } from '@ostral/core/blocks/unified-diff';
import { CircleAlert } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { DiffView } from '../../rich-content/diff/diff-view';
import type { DiffViewerSettings } from './diff-toolbar';
import type { FileChange } from './file-change';

interface FileChangeCardProps {
  change: FileChange;
  /**
   * Comes from diffOfChange, which gives undefined for a failed change or an unreadable unified
   * diff.
   */
  fileDiff: FileDiff | undefined;
  settings: DiffViewerSettings;
  isFocused: boolean;
}

export function FileChangeCard({ change, fileDiff, settings, isFocused }: FileChangeCardProps) {
  const { onOpenFileExternal } = usePlatformActionsContext();
  const cardRef = useRef<HTMLElement>(null);
  // Depends on isFocused alone, so a change of settings does not pull the user back to this card.
  useEffect(() => {
    if (isFocused) cardRef.current?.scrollIntoView({ block: 'start' });
  }, [isFocused]);

  // Must stay below the hooks, which React needs in the same order on every render.
  if (change.error) {
    return (
      <section ref={cardRef} role="alert" className="flex gap-3 rounded-xl bg-card p-4 shadow-floating">
        <CircleAlert className="mt-0.5 size-4 shrink-0 text-destructive" />
        <div className="max-w-3xl">
          <h2 className="font-medium text-destructive-text">{change.toolType} Failed</h2>
          <p className="wrap-anywhere mt-1 whitespace-pre-wrap text-muted-foreground">{change.error}</p>
        </div>
      </section>
    );
  }
  return (
    <section ref={cardRef} className="min-h-50 overflow-hidden rounded-xl bg-card pb-2 shadow-floating">
      <button
        type="button"
        className="mb-2 block w-full truncate border-b px-4 py-2.5 text-left font-mono text-xs outline-none hover:underline focus-visible:underline"
        onClick={() => onOpenFileExternal?.(change.filePath)}
      >
        {change.filePath}
        {change.everywhere && <span className="text-muted-foreground"> · every occurrence</span>}
      </button>
      {fileDiff ? (
        <DiffView fileDiff={fileDiff} {...settings} />
      ) : (
        <pre className="wrap-anywhere whitespace-pre-wrap px-4 font-mono text-muted-foreground">
          {change.unifiedDiff}
        </pre>
      )}
    </section>
  );
}
