import { randomUUID } from 'node:crypto';
import { copyFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Copies beside the target first. A copy that fails, as on a full disk, would take along the file in its place. */
export async function saveCopy(source: string, target: string): Promise<void> {
  const copy = join(dirname(target), `.${randomUUID()}.tmp`);
  try {
    await copyFile(source, copy);
    await rename(copy, target);
  } finally {
    await rm(copy, { force: true });
  }
}
