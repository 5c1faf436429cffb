import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readlink, stat, symlink, utimes } from 'node:fs/promises';
import { isAbsolute, join, relative } from 'node:path';
import { sessionLog } from '@ostral/shared/logging/logger';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { isRecordName } from '@ostral/shared/sessions/storage';

/** With its time, or the fork's agent would take each file for one that was changed since. */
async function copyAsItWas(path: string, copy: string): Promise<void> {
  const { mtimeMs } = await stat(path);
  await copyFile(path, copy, constants.COPYFILE_FICLONE);
  // What the system rounds away from the middle of a millisecond leaves it the same one.
  const time = (Math.floor(mtimeMs) + 0.5) / 1000;
  await utimes(copy, time, time);
}

/**
 * A fork has files of its own: the original's can be deleted, and neither agent may change the other's. What it has already
 * stays.
 */
export async function copyForkedFiles(originalFolder: string, forkFolder: string): Promise<void> {
  /** A link into the original's folder leads to the copy. On Windows every user may make junctions, but few other links. */
  async function copyLink(path: string, copy: string): Promise<void> {
    const target = await readlink(path);
    const isInside = isAbsolute(target) && pathStartsWith(target, originalFolder);
    // What cannot be reached just now, as on a drive that is unplugged, is taken for a folder.
    const leadsToFile = await stat(path).then(
      (found) => found.isFile(),
      () => false,
    );
    await symlink(
      isInside ? join(forkFolder, relative(originalFolder, target)) : target,
      copy,
      leadsToFile ? 'file' : 'junction',
    );
  }

  async function copyFolder(from: string, to: string, isCopied = (_name: string) => true): Promise<void> {
    await mkdir(to, { recursive: true });
    for (const entry of await readdir(from, { withFileTypes: true })) {
      if (!isCopied(entry.name)) continue;
      const [path, copy] = [join(from, entry.name), join(to, entry.name)];
      try {
        if (entry.isDirectory()) await copyFolder(path, copy);
        else if (existsSync(copy)) continue;
        else if (entry.isSymbolicLink()) await copyLink(path, copy);
        else if (entry.isFile()) await copyAsItWas(path, copy);
      } catch (error) {
        sessionLog.warn(`Could not copy ${path} into a fork:`, error);
      }
    }
  }

  await copyFolder(originalFolder, forkFolder, (name) => !isRecordName(name));
}
