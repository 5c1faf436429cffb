import { rmSync } from 'node:fs';
import { resolve, sep } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getCredentialManager } from '../credentials/manager';
import { debug } from '../logging/debug';
import { isPlainPathSegment } from '../paths/path-segment';
import { listMergedFolders } from '../workspaces/disk-index';
import { getDefaultWorkspacesDir } from '../workspaces/workspace-paths';
import { withConfig } from './config-file';
import { getWorkspaceDataPath } from './workspace-data';

function deleteFolder(folder: string, description: string): void {
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch (error) {
    debug(`[storage] Failed to delete ${description}: ${folder} ${toErrorMessage(error)}`);
  }
}

/** A folder outside the default location is the user's, and stays when its workspace is removed. */
export function isOwnWorkspaceFolder(rootPath: string): boolean {
  return resolve(rootPath).startsWith(getDefaultWorkspacesDir() + sep);
}

/** Removes the entry, its credentials and its data. */
export async function removeWorkspace(workspaceId: string): Promise<boolean> {
  const removed = withConfig((config) => {
    const entry = config.workspaces.find(({ id }) => id === workspaceId);
    config.workspaces = config.workspaces.filter(({ id }) => id !== workspaceId);
    if (config.defaultWorkspaceId === workspaceId)
      config.defaultWorkspaceId = config.workspaces[0]?.id ?? null;
    return entry;
  });
  if (!removed) return false;

  await getCredentialManager().deleteWorkspaceCredentials(workspaceId);

  if (isOwnWorkspaceFolder(removed.rootPath)) {
    deleteFolder(removed.rootPath, 'workspace folder');
  } else {
    debug(`[storage] Refusing to delete workspace folder outside workspaces dir: ${removed.rootPath}`);
  }
  for (const folder of listMergedFolders(workspaceId)) deleteFolder(folder, 'merged workspace folder');
  if (isPlainPathSegment(workspaceId))
    deleteFolder(getWorkspaceDataPath(workspaceId), 'workspace data directory');
  return true;
}
