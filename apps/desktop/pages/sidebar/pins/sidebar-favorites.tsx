/*
 * Shows the active workspace's pinned workflows and memory files as two lists, each with its own
 * order. The pin stores hold only keys, so these are matched with the loaded skills and memory
 * files before anything is drawn. Reordering and unpinning write keys back to the stores.
 */
import { useResource } from '../../stores/data/data-hooks';
import { tryWorkflow } from '../../stores/session/try-workflow';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { SortableList } from '../../ui/sortable-list';
import { SidebarHeading } from '../sidebar-row';
import { useMemoryFilesRefresh, useSidebarMemoryFiles } from './memory-files';
import { usePinnedMemories, usePinnedWorkflows } from './pin-stores';
import { PinnedMemoryRow } from './pinned-memory-row';
import { PinnedWorkflowRow } from './pinned-workflow-row';

/** The pinned items in the pins' order. A pin whose item is gone is skipped. */
function resolvePins<Item>(keys: readonly string[], items: readonly Item[], keyOf: (item: Item) => string) {
  // Goes through the keys and not the items, which keeps the pins' order. Keys a, b, c with items
  // c, a give a, c: b maps to an empty array and disappears.
  return keys.flatMap((id) => {
    const item = items.find((candidate) => keyOf(candidate) === id);
    return item ? [{ id, item }] : [];
  });
}

export function SidebarFavorites() {
  // Has to stay above the early return. The memory files are loaded from here, and without them no
  // memory pin could ever be matched and shown.
  useMemoryFilesRefresh();
  const workspaceId = useActiveWorkspaceId();
  const workflowPins = usePinnedWorkflows(workspaceId);
  const memoryPins = usePinnedMemories(workspaceId);
  const workflows = resolvePins(workflowPins.pinnedSlugs, useResource('skills').data, ({ slug }) => slug);
  const memories = resolvePins(
    memoryPins.pinnedFilenames,
    useSidebarMemoryFiles().files,
    ({ filename }) => filename,
  );
  // Counts matched pins and not stored ones, so the heading is also hidden while none of the
  // pinned items is loaded.
  if (workflows.length + memories.length === 0) return null;

  return (
    <section className="max-h-[20%] shrink-0 overflow-y-auto px-2 pt-1">
      <SidebarHeading>Favorites</SidebarHeading>
      <SortableList
        items={workflows}
        onReorder={(order) => workflowPins.reorder(order.map(({ id }) => id))}
        renderItem={({ id, item }) => (
          <PinnedWorkflowRow skill={item} onRun={tryWorkflow} onUnpin={() => workflowPins.unpin(id)} />
        )}
      />
      <SortableList
        items={memories}
        onReorder={(order) => memoryPins.reorder(order.map(({ id }) => id))}
        renderItem={({ id, item }) => <PinnedMemoryRow file={item} onUnpin={() => memoryPins.unpin(id)} />}
      />
    </section>
  );
}
