import { statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { tempDir } from './temp-dir';

/** Waits until a file that is written counts as newer than all that was: the clock of files lags some milliseconds behind. */
export async function fileClockPasses(): Promise<void> {
  const now = Date.now();
  const file = join(tempDir(), 'clock');
  do {
    await setTimeout(1);
    writeFileSync(file, '');
  } while (statSync(file).ctimeMs < now + 1);
}
