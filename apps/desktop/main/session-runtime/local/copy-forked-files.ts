import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readlink, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { sessionLog } from '@ostral/shared/logging/logger';
import { isRecordName } from '@ostral/shared/sessions/storage';

async function copyFolder(from: string, to: string, isCopied = (_name: string) => true): Promise<void> {
  await mkdir(to, { recursive: true });
  for (const entry of await readdir(from, { withFileTypes: true })) {
    if (!isCopied(entry.name)) continue;
    const [path, copy] = [join(from, entry.name), join(to, entry.name)];
    try {
      if (entry.isDirectory()) await copyFolder(path, copy);
      else if (existsSync(copy)) continue;
      else if (entry.isSymbolicLink()) await symlink(await readlink(path), copy);
      else if (entry.isFile()) await copyFile(path, copy, constants.COPYFILE_FICLONE);
    } catch (error) {
      sessionLog.warn(`Could not copy ${path} into a fork:`, error);
    }
  }
}

/**
 * A fork has files of its own: the original's can be deleted, and neither agent may change the other's. What it has already
 * stays.
 */
export function copyForkedFiles(originalFolder: string, forkFolder: string): Promise<void> {
  return copyFolder(originalFolder, forkFolder, (name) => !isRecordName(name));
}
