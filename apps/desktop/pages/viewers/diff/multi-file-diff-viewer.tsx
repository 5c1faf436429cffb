/*
 * Shows a set of file changes in one overlay, with their line totals and the display switches in
 * the header. The changes are grouped, flattened again in group order, and paired with their
 * diffs, from which both the cards and the totals are made. The display settings belong to the
 * caller: the toolbar reports a new set, and the cards follow once it comes back as a prop.
 */
import { countFileDiffChanges } from '@ostral/core/blocks/unified-diff';
import { FilePlus, PencilLine } from 'lucide-react';
import { useMemo } from 'react';
import type { PreviewTypeBadge } from '../../rich-content/preview/preview-header-badge';
import { PreviewOverlay } from '../../rich-content/preview/preview-overlay';
import type { ViewerProps } from '../viewer-props';
import { DiffToolbar, type DiffViewerSettings } from './diff-toolbar';
import { diffOfChange, type FileChange, groupFileChanges } from './file-change';
import { FileChangeCard } from './file-change-card';

interface MultiFileDiffViewerProps extends Omit<ViewerProps, 'error'> {
  changes: readonly FileChange[];
  consolidated?: boolean;
  /**
   * Compared with the id of a change, which for an edit listing several changes is the call's id,
   * a hyphen and the path.
   */
  focusedChangeId?: string;
  diffViewerSettings: DiffViewerSettings;
  onDiffViewerSettingsChange: (settings: DiffViewerSettings) => void;
}

/**
 * One Write names all changes to a single file, so an Edit and a Write read "2 Writes". Across
 * several files a failed Write no longer counts towards the green badge.
 */
function badgeFor(changes: readonly FileChange[], severalFiles: boolean): PreviewTypeBadge {
  const writes = changes.some(({ toolType, error }) => toolType === 'Write' && !(severalFiles && error));
  const noun = writes ? 'Write' : 'Edit';
  const oneFileLabel = changes.length > 1 ? `${changes.length} ${noun}s` : noun;
  const label = severalFiles ? `${changes.length} edits` : oneFileLabel;
  return writes
    ? { label, icon: FilePlus, variant: 'green' }
    : { label, icon: PencilLine, variant: 'orange' };
}

export function MultiFileDiffViewer(props: MultiFileDiffViewerProps) {
  const {
    isOpen,
    onClose,
    changes,
    consolidated = true,
    focusedChangeId,
    diffViewerSettings: settings,
  } = props;
  const groups = useMemo(() => groupFileChanges(changes, consolidated), [changes, consolidated]);
  // Grouping brings changes to one file together: a, b, a becomes a, a, b. Diffing is kept apart
  // from the settings and the focus, so switching the style does not compute it again.
  const cards = useMemo(
    () => groups.flat().map((change) => ({ change, fileDiff: diffOfChange(change) })),
    [groups],
  );
  // All hunks are counted as one nameless diff; a change without a diff adds nothing.
  const totals = countFileDiffChanges({
    name: '',
    hunks: cards.flatMap(({ fileDiff }) => fileDiff?.hunks ?? []),
  });
  const severalFiles = groups.length > 1;
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={badgeFor(changes, severalFiles)}
      filePath={severalFiles ? undefined : changes[0]?.filePath}
      title={severalFiles ? `${changes.length} edits across ${groups.length} files` : undefined}
      headerActions={
        <DiffToolbar {...totals} settings={settings} onChange={props.onDiffViewerSettingsChange} />
      }
    >
      <div className="px-6 py-2">
        <div className="mx-auto flex w-fit min-w-[min(850px,100%)] max-w-full flex-col gap-4">
          {cards.map((card) => (
            <FileChangeCard
              key={card.change.id}
              {...card}
              settings={settings}
              isFocused={card.change.id === focusedChangeId}
            />
          ))}
        </div>
      </div>
    </PreviewOverlay>
  );
}
