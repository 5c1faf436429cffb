import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';

const MAX_RECENT_FOLDERS = 25;

const pathSeparator = () => (/^win/i.test(navigator.platform) ? '\\' : '/');

export function folderName(path: string): string {
  return path.split(pathSeparator()).at(-1) || 'Folder';
}

export function formatFolderLocation(path: string, homeDir: string): string {
  const separator = pathSeparator();
  const isInHome = homeDir !== '' && (path + separator).startsWith(homeDir + separator);
  return `in ${isInHome ? path.slice(homeDir.length + 1) || separator : path}`;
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
