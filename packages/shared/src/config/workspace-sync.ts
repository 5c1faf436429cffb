import { mkdirSync } from 'node:fs';
import type { Workspace } from '@ostral/core/config/stored-config';
import { computeWorkspaceSyncPlan } from '@ostral/core/workspaces/workspace-plans';
import { buildDeduplicatedDiskIndex } from '../workspaces/disk-index';
import { isValidWorkspace, loadWorkspaceConfig } from '../workspaces/workspace-config';
import {
  createWorkspaceAtPath,
  discoverWorkspacesInDefaultLocation,
  generateUniqueWorkspacePath,
} from '../workspaces/workspace-folders';
import { getDefaultWorkspacesDir } from '../workspaces/workspace-paths';
import { loadStoredConfig, saveConfig } from './config-file';

/** The folder is made at once, so that a second workspace of the same name gets another. */
function reserveFolder(name: string): string {
  const rootPath = generateUniqueWorkspacePath(name, getDefaultWorkspacesDir());
  mkdirSync(rootPath, { recursive: true });
  return rootPath;
}

/** Makes the local list follow the backend's, adopting folders that already carry a listed id. */
export function ensureBackendWorkspacesLocal(
  backendWorkspaces: readonly Pick<Workspace, 'id' | 'name'>[],
): void {
  const config = loadStoredConfig();
  if (!config) return;

  const plan = computeWorkspaceSyncPlan(config.workspaces, backendWorkspaces, config.defaultWorkspaceId);
  const folders = plan.add.length > 0 ? discoverWorkspacesInDefaultLocation() : [];
  const diskIndex = buildDeduplicatedDiskIndex(folders, config.workspaces);

  // Indexing folds duplicates into one folder, which may not be the one that a kept entry points at.
  const kept = plan.keep.map((entry) =>
    folders.includes(entry.rootPath) && !isValidWorkspace(entry.rootPath)
      ? { ...entry, rootPath: diskIndex.get(entry.id) ?? entry.rootPath }
      : entry,
  );
  const added = plan.add.map(({ id, name }) => ({
    id,
    name,
    rootPath: diskIndex.get(id) ?? reserveFolder(name),
    createdAt: Date.now(),
  }));

  const workspaces = [...kept, ...added];
  saveConfig({
    ...config,
    workspaces,
    defaultWorkspaceId: plan.defaultWorkspaceId || (workspaces[0]?.id ?? null),
  });
  for (const { id, name, rootPath } of added) {
    if (!isValidWorkspace(rootPath)) createWorkspaceAtPath(rootPath, name, undefined, id);
  }
}

/** Adopts the workspaces in the default location that no entry names, one folder for each. */
export function syncWorkspaces(): void {
  const config = loadStoredConfig();
  if (!config) return;

  const isListed = (id: string, rootPath: string) =>
    config.workspaces.some((entry) => entry.id === id || entry.rootPath === rootPath);
  const found = [...buildDeduplicatedDiskIndex(discoverWorkspacesInDefaultLocation(), config.workspaces)]
    .filter(([id, rootPath]) => !isListed(id, rootPath))
    .map(([id, rootPath]) => {
      const folder = loadWorkspaceConfig(rootPath);
      return { id, name: folder?.name ?? '', rootPath, createdAt: folder?.createdAt || Date.now() };
    });
  if (found.length === 0) return;

  config.workspaces.push(...found);
  config.defaultWorkspaceId ||= config.workspaces[0]?.id ?? null;
  saveConfig(config);
}
