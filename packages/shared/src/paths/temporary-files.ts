import { realpathSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { pathStartsWith } from './compare-paths';

function realOrAsGiven(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}

/** Whether the system may clear a file away: it lies in a temporary folder, and in none of the user's within that. */
export function isTemporaryFile(path: string, userFolders: readonly string[]): boolean {
  const file = realOrAsGiven(path);
  const around = (folders: readonly string[]) =>
    folders.map(realOrAsGiven).filter((folder) => pathStartsWith(file, folder));
  const own = around([homedir(), ...userFolders]);
  return around([tmpdir(), '/tmp']).some(
    (temporary) => !own.some((folder) => pathStartsWith(folder, temporary)),
  );
}
