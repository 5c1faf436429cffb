import { create } from 'zustand';

interface WorkspaceState {
  /** Null on the sign-in screens, and until the window's first context is applied. */
  workspaceId: string | null;
  workspaceSlug: string | null;
}

/** The workspace that this window shows. `workspaceStore` changes it. */
export const useWorkspaceStore = create<WorkspaceState>(() => ({ workspaceId: null, workspaceSlug: null }));

export function getWorkspaceId(): string | null {
  return useWorkspaceStore.getState().workspaceId;
}

export function useActiveWorkspaceId(): string | null {
  return useWorkspaceStore((state) => state.workspaceId);
}
