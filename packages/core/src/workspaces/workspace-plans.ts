interface Identified {
  id: string;
}

export interface PlannedWindow {
  workspaceId: string;
  focused?: boolean;
  route?: string;
}

export interface WindowPlan {
  windows: PlannedWindow[];
  needsDefaultWorkspace: boolean;
}

/** The windows to open at start-up: the saved ones whose workspace still exists, or else one. */
export function resolveWindowPlan(
  savedWindows: readonly PlannedWindow[],
  workspaces: readonly Identified[],
  defaultWorkspaceId: string | null = null,
): WindowPlan {
  const fallback = workspaces.find(({ id }) => id === defaultWorkspaceId) ?? workspaces[0];
  if (!fallback) return { windows: [], needsDefaultWorkspace: true };

  const restored = savedWindows
    .filter((saved) => workspaces.some(({ id }) => id === saved.workspaceId))
    .map(({ workspaceId, focused, route }) => ({ workspaceId, focused, route }));
  return {
    windows: restored.length > 0 ? restored : [{ workspaceId: fallback.id }],
    needsDefaultWorkspace: false,
  };
}

export interface WorkspaceSyncPlan<Local, Remote> {
  keep: Local[];
  add: Remote[];
  defaultWorkspaceId: string | null;
}

/** Makes the local list follow the backend's. An empty answer removes nothing: it may be an outage. */
export function computeWorkspaceSyncPlan<Local extends Identified, Remote extends Identified>(
  local: readonly Local[],
  backend: readonly Remote[],
  currentDefaultId: string | null | undefined,
): WorkspaceSyncPlan<Local, Remote> {
  if (backend.length === 0)
    return { keep: [...local], add: [], defaultWorkspaceId: currentDefaultId ?? null };

  const keep = local.filter((workspace) => backend.some(({ id }) => id === workspace.id));
  const add = backend.filter((workspace) => !local.some(({ id }) => id === workspace.id));
  const nextDefault = backend.find(({ id }) => id === currentDefaultId) ?? keep[0] ?? add[0];
  return { keep, add, defaultWorkspaceId: nextDefault?.id ?? null };
}

/** The workspace to select once `removedId` is gone: the next one, else the one before. */
export function pickWorkspaceSuccessor(workspaces: readonly Identified[], removedId: string): string | null {
  const position = workspaces.findIndex(({ id }) => id === removedId);
  if (position === -1) return workspaces[0]?.id ?? null;
  return (workspaces[position + 1] ?? workspaces[position - 1])?.id ?? null;
}

export interface WorkspacePathRecovery {
  workspaceId: string;
  oldPath: string;
  newPath: string;
}

/** The workspaces that point at one folder while another folder with their id holds more. */
export function computeWorkspacePathRecoveryPlan(
  workspaces: readonly (Identified & { rootPath: string })[],
  diskIndex: ReadonlyMap<string, string>,
  contentScore: (folder: string) => number,
): WorkspacePathRecovery[] {
  return workspaces.flatMap(({ id, rootPath }) => {
    const newPath = diskIndex.get(id);
    if (!newPath || newPath === rootPath || contentScore(newPath) <= contentScore(rootPath)) return [];
    return [{ workspaceId: id, oldPath: rootPath, newPath }];
  });
}
