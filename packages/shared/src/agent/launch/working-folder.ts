import { mkdirSync } from 'node:fs';
import { getErrorCode } from '@ostral/core/errors/error-code';

/** Call before a launch: the SDK reports a missing working folder as a missing executable. */
export function makeWorkingFolder(path: string): void {
  try {
    mkdirSync(path, { recursive: true });
  } catch (cause) {
    if (getErrorCode(cause) === 'ENOSPC') throw cause;
    throw new Error(
      `This chat works in the folder "${path}", which cannot be found. If it is on another disk, connect that disk, then send your message again.`,
      { cause },
    );
  }
}
