import { copyFileSync, existsSync } from 'node:fs';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { mainLog } from '../logging/logger';
import { renameFileSync } from './rename-file';

function freeNameBeside(filePath: string): string {
  const base = `${filePath}.corrupt-${new Date().toISOString().replace(/[:.]/g, '-')}`;
  let target = base;
  for (let counter = 2; existsSync(target); counter++) target = `${base}-${counter}`;
  return target;
}

/** Copies a file, parts of which could not be read, before it is replaced. Throws when that fails. */
export function keepCopy(filePath: string): void {
  const target = freeNameBeside(filePath);
  copyFileSync(filePath, target);
  mainLog.warn(`Could not read all of ${filePath}; it was kept as ${target}`);
}

/**
 * Renames an unreadable file to `<name>.corrupt-<time>` so that a fresh one can take its place and the
 * user can still recover the old content. Returns the new path, or null when there was no file.
 * Throws when the file cannot be moved: the caller must then not overwrite it.
 */
export function setAside(filePath: string): string | null {
  const target = freeNameBeside(filePath);
  try {
    renameFileSync(filePath, target);
  } catch (error) {
    if (getErrorCode(error) === 'ENOENT') return null;
    throw error;
  }
  mainLog.warn(`Could not read ${filePath}; it was kept as ${target}`);
  return target;
}
