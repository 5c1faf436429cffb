/*
 * Renders the actions for one memory file: pin or unpin, open, reveal and, where allowed, delete.
 * The item components come from a hook and not from an import, and the personal view uses the same
 * menu for its rows and for the dropdown of the open file.
 */
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { ExternalLink, FolderOpen, Pin, PinOff } from 'lucide-react';
import { fileManagerLabel } from '../../platform/file-manager-label';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { usePinnedMemories } from '../../sidebar/pins/pin-stores';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { useMenuPrimitives } from '../../ui/menu-primitives';
import { TwoStepDeleteItem } from '../../ui/two-step-delete-item';

/**
 * Pins go by filename and belong to the active workspace, while opening and revealing need the
 * full path. Deleting is left to onDelete, so the caller decides what happens to the draft and the
 * route.
 */
export function MemoryFileMenu({
  file: { filename, path, capabilities },
  onDelete,
}: {
  file: MemoryListEntry;
  onDelete: () => void;
}) {
  const { MenuItem, Separator } = useMenuPrimitives();
  const { isPinned, pin, unpin } = usePinnedMemories(useActiveWorkspaceId());
  // Either action may be absent from the context, and a click then does nothing.
  const { onOpenFileExternal, onRevealInFinder } = usePlatformActionsContext();
  return (
    <>
      {isPinned(filename) ? (
        <MenuItem onClick={() => unpin(filename)}>
          <PinOff />
          Unpin from Sidebar
        </MenuItem>
      ) : (
        <MenuItem onClick={() => pin(filename)}>
          <Pin />
          Pin to Sidebar
        </MenuItem>
      )}
      <Separator />
      <MenuItem onClick={() => onOpenFileExternal?.(path)}>
        <ExternalLink />
        Open in editor
      </MenuItem>
      <MenuItem onClick={() => onRevealInFinder?.(path)}>
        <FolderOpen />
        {fileManagerLabel('Show in Finder')}
      </MenuItem>
      {capabilities.canDelete && (
        <TwoStepDeleteItem
          note={
            filename === MEMORY_INDEX_FILE
              ? 'The agent finds your other memories only through this one.'
              : undefined
          }
          onDelete={onDelete}
        />
      )}
    </>
  );
}
