import { accessSync, constants, mkdirSync } from 'node:fs';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isFolderThere } from '../../files/folder-reach';

const describeMissing = (path: string) => `This chat works in the folder "${path}", which cannot be found.`;

/** Call before a launch: the SDK takes a working folder that is missing, or closed to the user, for a fault of its executable. */
export function makeWorkingFolder(path: string): void {
  try {
    mkdirSync(path, { recursive: true });
  } catch (cause) {
    if (getErrorCode(cause) === 'ENOSPC') throw cause;
    throw new Error(
      `${describeMissing(path)} If it is on another disk, connect that disk, then send your message again.`,
      { cause },
    );
  }
  try {
    accessSync(path, constants.X_OK);
  } catch (cause) {
    throw new Error(
      `This chat works in the folder "${path}", which you have no right to open. Choose another folder, then send your message again.`,
      { cause },
    );
  }
}

/** For a folder of the user's, in which no conversation has begun: a new one would be empty, and pass for theirs. */
export function requireWorkingFolder(path: string): void {
  if (!isFolderThere(path))
    throw new Error(
      `${describeMissing(path)} If it was moved or renamed, choose it again, here and in the settings of the workspace or automation that name it. If it is on another disk, connect that disk. Then send your message again.`,
    );
}
