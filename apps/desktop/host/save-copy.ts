import { randomUUID } from 'node:crypto';
import { copyFile, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { renameFile } from '@ostral/shared/files/rename-file';

/** Copies beside the target first. A copy that fails, as on a full disk, would take along the file in its place. */
export async function saveCopy(source: string, target: string): Promise<void> {
  // A link stays one, and the file that it leads to is replaced.
  const file = await realpath(target).catch(() => target);
  const copy = join(dirname(file), `.${randomUUID()}.tmp`);
  try {
    await copyFile(source, copy);
    await renameFile(copy, file).catch((cause) => {
      throw new Error(
        `“${basename(file)}” could not be replaced. If a program has it open, close it there, or save under another name.`,
        { cause },
      );
    });
  } finally {
    await rm(copy, { force: true });
  }
}
