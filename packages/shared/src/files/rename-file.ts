import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { sleep } from '@ostral/core/async/delay';
import { getErrorCode } from '@ostral/core/errors/error-code';

const PATIENCE_MS = 2000;
const PAUSE_MS = 50;
const HELD_CODES = ['EPERM', 'EACCES', 'EBUSY'];

/**
 * Windows moves no file that any program has open, nor puts another in its place. Virus scanners, search and backups open
 * each file for a moment after it was written.
 */
function mayBeReleased(error: unknown, since: number): boolean {
  return (
    process.platform === 'win32' &&
    HELD_CODES.includes(getErrorCode(error) ?? '') &&
    Date.now() - since < PATIENCE_MS
  );
}

/** Moves a file or a folder as soon as other programs let it. A file that was in its place is replaced. */
export async function renameFile(from: string, to: string): Promise<void> {
  for (const since = Date.now(); ; await sleep(PAUSE_MS)) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!mayBeReleased(error, since)) throw error;
    }
  }
}

/** As `renameFile`, and holds the process up meanwhile. */
export function renameFileSync(from: string, to: string): void {
  for (const since = Date.now(); ; Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS)) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!mayBeReleased(error, since)) throw error;
    }
  }
}
