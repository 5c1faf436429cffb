/*
 * Takes a workspace out of the configuration and then clears away what it left behind. The entry
 * goes first, inside one configuration update, and the removed entry supplies the root path for
 * the steps after it. Credentials follow, then the folders one by one. A folder that cannot be
 * deleted is noted and does not stop the rest.
 */
import { resolve, sep } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getCredentialManager } from '../credentials/manager';
import { deleteFolder } from '../files/delete-folder';
import { debug } from '../logging/debug';
import { isPlainPathSegment } from '../paths/path-segment';
import { listMergedFolders } from '../workspaces/disk-index';
import { getDefaultWorkspacesDir } from '../workspaces/workspace-paths';
import { getHeartbeatMemoryPath } from './config-dir';
import { withConfig } from './config-file';
import { getWorkspaceDataPath } from './workspace-data';

/** A folder outside the default location is the user's, and stays when its workspace is removed. */
export function isOwnWorkspaceFolder(rootPath: string): boolean {
  // The added separator keeps a sibling with a longer name, such as "workspaces-old" beside
  // "workspaces", from matching. The workspaces folder itself does not match either.
  return resolve(rootPath).startsWith(getDefaultWorkspacesDir() + sep);
}

/** Removes the entry, its credentials and its data. Rejects when some of the data stays, with the entry gone all the same. */
export async function removeWorkspace(workspaceId: string): Promise<boolean> {
  const removed = withConfig((config) => {
    const entry = config.workspaces.find(({ id }) => id === workspaceId);
    config.workspaces = config.workspaces.filter(({ id }) => id !== workspaceId);
    // The list is already filtered here, so its first entry is never the removed one. With no
    // workspace left the default becomes null.
    if (config.defaultWorkspaceId === workspaceId)
      config.defaultWorkspaceId = config.workspaces[0]?.id ?? null;
    return entry;
  });
  // An unknown id ends here, before credentials or files are touched.
  if (!removed) return false;

  await getCredentialManager().deleteWorkspaceCredentials(workspaceId);

  const left: string[] = [];
  async function remove(path: string, description: string): Promise<void> {
    try {
      await deleteFolder(path);
    } catch (error) {
      debug(`[storage] Failed to delete ${description}: ${path} ${toErrorMessage(error)}`);
      left.push(path);
    }
  }
  if (isOwnWorkspaceFolder(removed.rootPath)) {
    await remove(removed.rootPath, 'workspace folder');
  } else {
    debug(`[storage] Refusing to delete workspace folder outside workspaces dir: ${removed.rootPath}`);
  }
  for (const folder of listMergedFolders(workspaceId)) await remove(folder, 'merged workspace folder');
  // The id becomes part of both paths, so one that is no plain segment must not reach a recursive
  // delete.
  if (isPlainPathSegment(workspaceId)) {
    await remove(getWorkspaceDataPath(workspaceId), 'workspace data directory');
    await remove(getHeartbeatMemoryPath(workspaceId), 'heartbeat notes');
  }
  // Thrown only after every deletion was tried, so the message can name all leftovers. Calling
  // again with the same id returns false, as the entry is gone.
  if (left.length > 0)
    throw new Error(
      `The workspace was removed, but not all of its files. Close any program that uses them, then delete ${left.join(' and ')} yourself.`,
    );
  return true;
}
