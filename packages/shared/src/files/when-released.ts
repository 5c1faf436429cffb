import { sleep } from '@ostral/core/async/delay';
import { getErrorCode } from '@ostral/core/errors/error-code';

const PATIENCE_MS = 2000;
const PAUSE_MS = 50;
const HELD_CODES = process.platform === 'win32' ? ['ENOTEMPTY', 'EPERM', 'EACCES', 'EBUSY'] : ['ENOTEMPTY'];

/**
 * No system deletes a folder that a program writes into meanwhile. Windows also moves, replaces and deletes nothing that
 * any program has open, nor a folder in which one works. Virus scanners, search and backups open each file for a moment
 * after it was written, and a program that was just ended takes one to go.
 */
function mayBeReleased(error: unknown, deadline: number): boolean {
  return HELD_CODES.includes(getErrorCode(error) ?? '') && Date.now() < deadline;
}

/** Tries again for that long while another program has what the work is to change. */
export async function whenReleased<Result>(
  work: () => Result | Promise<Result>,
  patienceMs = PATIENCE_MS,
): Promise<Result> {
  for (const deadline = Date.now() + patienceMs; ; await sleep(PAUSE_MS)) {
    try {
      return await work();
    } catch (error) {
      if (!mayBeReleased(error, deadline)) throw error;
    }
  }
}

/** As `whenReleased`, and holds the process up meanwhile. */
export function whenReleasedSync(work: () => void): void {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    try {
      work();
      return;
    } catch (error) {
      if (!mayBeReleased(error, deadline)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
  }
}
