import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';

const MAX_RECENT_FOLDERS = 25;

const pathSeparator = () => (/^win/i.test(navigator.platform) ? '\\' : '/');

export function pathBaseName(path: string): string {
  return path.split(pathSeparator()).at(-1) || 'Folder';
}

function isInHome(path: string, homeDir: string): boolean {
  return homeDir !== '' && (path + pathSeparator()).startsWith(homeDir + pathSeparator());
}

export function toHomeRelative(path: string, homeDir: string): string {
  return isInHome(path, homeDir) ? `~${path.slice(homeDir.length)}` : path;
}

export function formatFolderLocation(path: string, homeDir: string): string {
  return `in ${isInHome(path, homeDir) ? path.slice(homeDir.length + 1) || pathSeparator() : path}`;
}

/** Newest first. */
export function readRecentWorkingDirs(): string[] {
  return readStoredValue<unknown[]>(storageKeys.recentWorkingDirs, []).filter(
    (path) => typeof path === 'string',
  );
}

export function recordRecentWorkingDir(path: string): void {
  writeStoredValue(
    storageKeys.recentWorkingDirs,
    [...new Set([path, ...readRecentWorkingDirs()])].slice(0, MAX_RECENT_FOLDERS),
  );
}
