import type { MemoryListEntry } from '@ostral/core/memory/memory-file';
import { useEffect } from 'react';
import { create } from 'zustand';
import { rpc } from '../../bridge-client/requests';
import { useLocation } from '../../routes/navigation';

/** The personal memory files, as far as the sidebar needs them: for its count and its pins. */
export const useSidebarMemoryFiles = create<{ files: readonly MemoryListEntry[] }>(() => ({ files: [] }));

/** A failure keeps the previous list. */
function refreshSidebarMemoryFiles(): void {
  rpc('memory.list')
    .then(({ files }) => useSidebarMemoryFiles.setState({ files }))
    .catch((error: unknown) => console.warn('[Sidebar] Failed to list the memory files:', error));
}

/** Nothing announces a change of the files, so they are listed again on the way into and out of the memory page. */
export function useMemoryFilesRefresh(): void {
  useEffect(() => {
    refreshSidebarMemoryFiles();
    return useLocation.subscribe((location, previous) => {
      if (location.match?.kind === 'memory' || previous.match?.kind === 'memory') refreshSidebarMemoryFiles();
    });
  }, []);
}
