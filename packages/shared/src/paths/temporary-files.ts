import { realpathSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { pathStartsWith } from './compare-paths';

/** Also of one that the system has cleared away. */
function realPathOf(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    const folder = dirname(path);
    return folder === path ? path : join(realPathOf(folder), basename(path));
  }
}

/** Whether the system may clear a file away: it lies in a temporary folder, and in none of the user's within that. */
export function isTemporaryFile(path: string, userFolders: readonly string[]): boolean {
  const file = realPathOf(path);
  const around = (folders: readonly string[]) =>
    folders.map(realPathOf).filter((folder) => pathStartsWith(file, folder));
  const own = around([homedir(), ...userFolders]);
  return around([tmpdir(), '/tmp']).some(
    (temporary) => !own.some((folder) => pathStartsWith(folder, temporary)),
  );
}
