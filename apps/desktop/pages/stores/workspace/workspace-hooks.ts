/*
 * Joins the loaded workspace list with the window's own selection, in the shape that components
 * take as props.
 */
import { useResource } from '../data/data-hooks';
import { useDataStore } from '../data/data-state';
import { useActiveWorkspaceId, useWorkspaceStore } from './workspace-state';
import { workspaceStore } from './workspace-store';

export function useWorkspaces() {
  const { data, refetch } = useResource('workspaces');
  const { workspaceId, workspaceSlug } = useWorkspaceStore();
  return {
    workspaces: data,
    activeWorkspaceId: workspaceId,
    activeWorkspaceSlug: workspaceSlug,
    onSelectWorkspace: workspaceStore.select,
    onRefreshWorkspaces: refetch,
  };
}

export function useActiveWorkspace() {
  // The answer is null while no workspace is active, and also while the list does not hold the
  // active one.
  const workspaceId = useActiveWorkspaceId();
  return useDataStore((state) => state.workspaces.find(({ id }) => id === workspaceId) ?? null);
}
