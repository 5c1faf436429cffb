import { realpath } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { isAbsolute, normalize, parse, resolve, sep } from 'node:path';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { isSensitivePath } from '@ostral/shared/paths/sensitive-paths';

let listWorkingFolders: () => string[] = () => [];

/** The folders that the user chose to work in may lie anywhere, on another disk for instance. */
export function setWorkingFolderSource(source: () => string[]): void {
  listWorkingFolders = source;
}

/** On a Mac, and wherever each user has a temporary folder of their own, the agent's commands still write to /tmp. */
const usualFolders = () => [homedir(), tmpdir(), '/tmp'];

const outsideAllowed = () => new Error('Access denied: file path is outside allowed directories');

const realOrAsGiven = (path: string) => realpath(path).catch(() => path);

async function liesInAny(path: string, folders: Iterable<string>): Promise<boolean> {
  const realFolders = await Promise.all([...folders].map(realOrAsGiven));
  // A file-system root as the working folder must not open the whole machine.
  return realFolders.some(
    (folder) => folder !== parse(folder).root && (path === folder || path.startsWith(folder + sep)),
  );
}

/**
 * Whether the path leads to another host or a device, and into none of the folders. Windows logs in to such a host at
 * the first touch, and hands it the hash of the user's password, so this reads the text alone.
 */
export function isForeignPath(path: string, folders: readonly string[]): boolean {
  return /^[\\/]{2}/.test(path) && !folders.some((folder) => pathStartsWith(path, folder));
}

/** Guards every path that a page names. Callers use only the real path that it answers. */
export async function validateFilePath(filePath: string): Promise<string> {
  if (isForeignPath(filePath, [...usualFolders(), ...listWorkingFolders()])) throw outsideAllowed();
  const expanded = normalize(filePath).replace(/^~/, homedir);
  if (!isAbsolute(expanded)) throw new Error('Only absolute file paths are allowed');
  const path = await realOrAsGiven(expanded);
  const allowed =
    (await liesInAny(path, usualFolders())) || (await liesInAny(path, new Set(listWorkingFolders())));
  if (!allowed) throw outsideAllowed();
  if (isSensitivePath(path)) throw new Error('Access denied: cannot read sensitive files');
  return path;
}

/** The same, for a path that may also be relative to the process's working folder. */
export function resolveAndValidateFilePath(filePath: string): Promise<string> {
  return validateFilePath(/^~([/\\]|$)/.test(filePath) ? filePath : resolve(filePath));
}
