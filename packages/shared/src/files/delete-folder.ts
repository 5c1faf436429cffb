import { readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { whenReleased } from './when-released';

/** An agent engine that was ended has two seconds to exit, and a busy machine takes longer to end what it had started. */
const PATIENCE_MS = 10_000;

/** Deletes a folder and all that it holds, as soon as the programs that were just ended have left it. */
export function deleteFolder(path: string): Promise<void> {
  // The retries of `rm` itself multiply with the depth of what it cannot delete, up to many minutes.
  return whenReleased(() => rm(path, { recursive: true, force: true }), PATIENCE_MS);
}

/** Windows moves no file that a program has open, not even to where it is. */
async function requireReleased(path: string): Promise<void> {
  const parts = await readdir(path, { recursive: true, withFileTypes: true }).catch(() => []);
  for (const { parentPath, name } of parts) {
    const part = join(parentPath, name);
    await rename(part, part).catch((error: unknown) => {
      if (getErrorCode(error) === 'EBUSY') throw error;
    });
  }
}

/** As `deleteFolder`, but deletes nothing while a program has a part of it, where Windows would delete all the rest. */
export async function deleteFolderWhole(path: string): Promise<void> {
  // Elsewhere no program holds a file, and to ask for each would take longer than to delete it.
  if (process.platform === 'win32') await whenReleased(() => requireReleased(path), PATIENCE_MS);
  await deleteFolder(path);
}
