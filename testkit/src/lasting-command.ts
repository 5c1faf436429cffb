import { onTestFinished } from 'vitest';
import { removeFolder } from './remove-folder';
import { tempDir } from './temp-dir';

/** A shell command that runs until the test has ended, even when the program that ran it was killed. */
export function lastingCommand(): string {
  const sign = tempDir();
  onTestFinished(() => removeFolder(sign));
  return `while [ -e '${sign}' ]; do sleep 0.1; done`;
}
