import { existsSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, isAbsolute, join, normalize, parse, resolve } from 'node:path';
import { withoutLines } from '@ostral/core/markdown/file-links';
import { findFolder, isOutOfReach, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { findByReading } from '@ostral/shared/paths/find-by-reading';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { isSensitivePath } from '@ostral/shared/paths/sensitive-paths';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';

let listWorkingFolders: () => string[] = () => [];

/** The folders that the user chose to work in may lie anywhere, on another disk for instance. */
export function setWorkingFolderSource(source: () => string[]): void {
  listWorkingFolders = source;
}

/** On a Mac, and wherever each user has a temporary folder of their own, the agent's commands still write to /tmp. */
const usualFolders = () => [homedir(), tmpdir(), '/tmp'];

const outsideAllowed = () =>
  new Error(
    'Access denied: file path is outside allowed directories. To open files from there, choose their folder under “Work in Folder”.',
  );

const realOrAsGiven = (path: string) => realpath(path).catch(() => path);

/** Pass the real path. Only where that tells nothing are the folders looked at: one may lie on a server that does not answer. */
async function liesInAny(path: string, folders: readonly string[]): Promise<boolean> {
  // The whole disk as the working folder must not open the system's own files. Another drive holds the user's.
  const holdsPath = (folder: string) => folder !== parse(homedir()).root && pathStartsWith(path, folder);
  return folders.some(holdsPath) || (await Promise.all(folders.map(realOrAsGiven))).some(holdsPath);
}

/**
 * Whether the path leads to another host or a device, and into none of the folders. Windows logs in to such a host at
 * the first touch, and hands it the hash of the user's password, so this reads the text alone.
 */
export function isForeignPath(path: string, folders: readonly string[]): boolean {
  return /^[\\/]{2}/.test(path) && !folders.some((folder) => pathStartsWith(path, folder));
}

/** What was said before the configuration folder moved, as to another computer, names its files at their former place. */
export function followConfigFolder(path: string): string {
  const [, place] = /[\\/]workspaces[\\/](.+)/s.exec(path) ?? [];
  if (!place || existsSync(path)) return path;
  const moved = join(getDefaultWorkspacesDir(), place);
  return existsSync(moved) ? moved : path;
}

/** Guards every path that a page names. Callers use only the real path that it answers. */
export async function validateFilePath(
  filePath: string,
  workingFolders = listWorkingFolders(),
): Promise<string> {
  if (isForeignPath(filePath, [...usualFolders(), ...workingFolders])) throw outsideAllowed();
  const expanded = normalize(fromGitBash(filePath)).replace(/^~/, homedir);
  if (!isAbsolute(expanded)) throw new Error('Only absolute file paths are allowed');
  // Each look at a server that does not answer takes half a minute, and one of the few threads that read all files.
  const folder = dirname(expanded);
  await findFolder(folder, WAKE_MS);
  if (isOutOfReach(folder))
    throw new Error(
      `“${basename(expanded)}” cannot be reached. Its disk is not connected, or does not answer.`,
    );
  const named = followConfigFolder(expanded);
  // What the Finder shows as "Season 2025/26" is "Season 2025:26" on the disk.
  const path = await findByReading(named)
    .then((found) => realpath(found))
    .catch(async () => realpath(await findByReading(withoutLines(named))))
    .catch(() => named);
  const allowed =
    (await liesInAny(path, usualFolders())) || (await liesInAny(path, [...new Set(workingFolders)]));
  if (!allowed) throw outsideAllowed();
  if (isSensitivePath(path)) throw new Error('Access denied: cannot read sensitive files');
  return path;
}

/** The same, for a path that may also be relative to the process's working folder. */
export function resolveAndValidateFilePath(filePath: string): Promise<string> {
  return validateFilePath(/^~([/\\]|$)/.test(filePath) ? filePath : resolve(fromGitBash(filePath)));
}
