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

/**
 * As `deleteFolder`, but deletes nothing while a program has a part of it, where Windows would delete all the rest. It does
 * not move such a part either, not even to where it is.
 */
export async function deleteFolderWhole(path: string): Promise<void> {
  await whenReleased(async () => {
    const parts = await readdir(path, { recursive: true, withFileTypes: true }).catch(() => []);
    for (const { parentPath, name } of parts) {
      const part = join(parentPath, name);
      await rename(part, part).catch((error: unknown) => {
        if (getErrorCode(error) === 'EBUSY') throw error;
      });
    }
  }, PATIENCE_MS);
  await deleteFolder(path);
}
