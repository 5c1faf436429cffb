/*
 * Formats folder paths for display and keeps a list of recent folders for each workspace. Reading
 * falls back on the shared list, and recording builds on reading, so the first recorded folder
 * also carries the inherited ones over.
 */
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { useSessionStore } from '../../stores/session/session-state';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';

const MAX_RECENT_FOLDERS = 25;

const pathSeparator = () => (/^win/i.test(navigator.platform) ? '\\' : '/');

/**
 * A path that ends in a separator, such as the root, has an empty last part and becomes "Folder".
 */
export function pathBaseName(path: string): string {
  return path.split(pathSeparator()).at(-1) || 'Folder';
}

/**
 * The separator on both sides keeps `/home/me2` out of `/home/me` while the home folder itself
 * still counts. An empty `homeDir` would otherwise match each path that starts with a separator.
 */
function isInHome(path: string, homeDir: string): boolean {
  return homeDir !== '' && (path + pathSeparator()).startsWith(homeDir + pathSeparator());
}

export function toHomeRelative(path: string, homeDir: string): string {
  return isInHome(path, homeDir) ? `~${path.slice(homeDir.length)}` : path;
}

export function formatFolderLocation(path: string, homeDir: string): string {
  return `in ${isInHome(path, homeDir) ? path.slice(homeDir.length + 1) || pathSeparator() : path}`;
}

/** In earlier versions all workspaces had one list. Of that, a workspace keeps the folders of its own chats. */
function readSharedFolders(): unknown[] {
  const own = new Set([...useSessionStore.getState().meta.values()].map((chat) => chat.workingDirectory));
  return readStoredValue<string[]>(storageKeys.recentWorkingDirs, []).filter((path) => own.has(path));
}

/** Those that were chosen in this workspace, newest first. */
export function readRecentWorkingDirs(): string[] {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) return [];
  return readStoredValue(storageKeys.recentWorkingDirs, readSharedFolders(), workspaceId).filter(
    (path) => typeof path === 'string',
  );
}

/**
 * The new path goes first and the set keeps first occurrences, so choosing a folder again moves it
 * to the front; beyond 25 the oldest drop out.
 */
export function recordRecentWorkingDir(path: string): void {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) return;
  writeStoredValue(
    storageKeys.recentWorkingDirs,
    [...new Set([path, ...readRecentWorkingDirs()])].slice(0, MAX_RECENT_FOLDERS),
    workspaceId,
  );
}
