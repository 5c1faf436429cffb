import type { MemoryListEntry } from '@ostral/core/memory/memory-file';
import { useEffect } from 'react';
import { create } from 'zustand';
import { rpc } from '../../bridge-client/requests';
import { onTurnEnd } from '../../bridge-client/turn-end';
import { useLocation } from '../../routes/navigation';
import { unsubscribeAll } from '../../stores/subscriptions';

/** The personal memory files, as far as the sidebar needs them: for its count and its pins. */
export const useSidebarMemoryFiles = create<{ files: readonly MemoryListEntry[] }>(() => ({ files: [] }));

/** A failure keeps the previous list. */
function refreshSidebarMemoryFiles(): void {
  rpc('memory.list')
    .then(({ files }) => useSidebarMemoryFiles.setState({ files }))
    .catch((error: unknown) => console.warn('[Sidebar] Failed to list the memory files:', error));
}

/** Nothing announces a change of the files, so they are listed again around the memory page and after each turn. */
export function useMemoryFilesRefresh(): void {
  useEffect(() => {
    refreshSidebarMemoryFiles();
    return unsubscribeAll(
      useLocation.subscribe((location, previous) => {
        if (location.match?.kind === 'memory' || previous.match?.kind === 'memory')
          refreshSidebarMemoryFiles();
      }),
      onTurnEnd(refreshSidebarMemoryFiles),
    );
  }, []);
}
