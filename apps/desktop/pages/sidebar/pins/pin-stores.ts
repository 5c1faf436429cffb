/*
 * Keeps an ordered list of pinned keys per workspace, one for workflows and one for memory files.
 * Both hooks share the same operations and differ only in the storage key and in the name they
 * give the list.
 */
import { useMemo } from 'react';
import { type StorageKey, storageKeys } from '../../storage/storage-keys';
import { useStoredList } from '../../storage/use-stored-list';

function usePins(storageKey: StorageKey, workspaceId: string | null) {
  const [keys, update] = useStoredList(storageKey, workspaceId);
  return useMemo(
    () => ({
      keys,
      isPinned: (key: string) => keys.includes(key),
      // A key that is already pinned keeps its place, and a new one goes last.
      pin: (key: string) => update((pins) => (pins.includes(key) ? pins : [...pins, key])),
      unpin: (key: string) => update((pins) => pins.filter((pin) => pin !== key)),
      // Replaces the whole list, so a key missing from the new order is no longer pinned.
      reorder: (order: readonly string[]) => update(() => order),
    }),
    [keys, update],
  );
}

/** Memory files belong to the whole application, but each workspace pins its own. */
export function usePinnedMemories(workspaceId: string | null) {
  const { keys, ...pins } = usePins(storageKeys.pinnedMemories, workspaceId);
  return { pinnedFilenames: keys, ...pins };
}

export function usePinnedWorkflows(workspaceId: string | null) {
  const { keys, ...pins } = usePins(storageKeys.pinnedWorkflows, workspaceId);
  return { pinnedSlugs: keys, ...pins };
}
