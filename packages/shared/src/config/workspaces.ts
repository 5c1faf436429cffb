import { basename } from 'node:path';
import type { Workspace } from '@ostral/core/config/stored-config';
import { isValidWorkspace, loadWorkspaceConfig } from '../workspaces/workspace-config';
import { createWorkspaceAtPath } from '../workspaces/workspace-folders';
import { loadStoredConfig, withConfig } from './config-file';

function withDisplayFields(entry: Workspace): Workspace {
  const folder = loadWorkspaceConfig(entry.rootPath);
  return {
    ...entry,
    name: folder?.name || basename(entry.rootPath) || 'Untitled',
    icon: folder?.defaults?.icon,
  };
}

/** Every entry, with the name and icon of its folder's own configuration. */
export function getWorkspaces(): Workspace[] {
  return loadStoredConfig()?.workspaces.map(withDisplayFields) ?? [];
}

export function getWorkspaceByNameOrId(nameOrId: string): Workspace | null {
  const workspaces = getWorkspaces();
  const lowerCased = nameOrId.toLowerCase();
  return workspaces.find(({ id, name }) => id === nameOrId || name.toLowerCase() === lowerCased) ?? null;
}

/** The entry as stored, without display fields. */
export function getDefaultWorkspace(): Workspace | null {
  const config = loadStoredConfig();
  return config?.workspaces.find(({ id }) => id === config.defaultWorkspaceId) ?? null;
}

export function setDefaultWorkspace(workspaceId: string): void {
  withConfig((config) => {
    if (config.workspaces.some(({ id }) => id === workspaceId)) config.defaultWorkspaceId = workspaceId;
  });
}

/** Makes the workspace the default and gives it with its latest session; null when it is not in the list. */
export async function switchWorkspaceAtomic<Session>(
  workspaceId: string,
  getOrCreateLatestSession: (rootPath: string) => Promise<Session>,
): Promise<{ workspace: Workspace; session: Session } | null> {
  const target = getWorkspaceByNameOrId(workspaceId);
  if (!target) return null;
  const session = await getOrCreateLatestSession(target.rootPath);
  return withConfig((config) => {
    const workspace = config.workspaces.find(({ id }) => id === workspaceId);
    if (!workspace) return null;
    config.defaultWorkspaceId = workspace.id;
    workspace.lastAccessedAt = Date.now();
    return { workspace, session };
  });
}

/** Creates the folder when needed. An entry at the same path is updated, and keeps its id. */
export function addWorkspace(workspace: Omit<Workspace, 'createdAt'>): Workspace {
  const { id, name, rootPath } = workspace;
  if (!id) throw new Error('Workspace ID is required — backend must provide identity');
  if (!isValidWorkspace(rootPath)) createWorkspaceAtPath(rootPath, name, undefined, id);

  const stored = withConfig((config): Workspace => {
    const existing = config.workspaces.find((entry) => entry.rootPath === rootPath);
    if (existing)
      return Object.assign(existing, workspace, { id: existing.id, createdAt: existing.createdAt });
    const added = { ...workspace, createdAt: Date.now() };
    if (config.workspaces.push(added) === 1) config.defaultWorkspaceId = id;
    return added;
  });
  if (!stored) throw new Error('No config found');
  return stored;
}
