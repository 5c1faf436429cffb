import { rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { TestRunner } from 'vitest';

const isWindows = process.platform === 'win32';

/** Windows keeps these to administrators and developers. A link to a folder can be made anywhere, as a "junction". */
function canLinkToFiles(): boolean {
  const link = join(tmpdir(), `ostral-link-${process.pid}`);
  try {
    symlinkSync(import.meta.filename, link);
    return true;
  } catch {
    return false;
  } finally {
    rmSync(link, { force: true });
  }
}

/** What not every system has, or not for every user. */
const HAS = {
  'files that are closed to their owner': () => !isWindows && process.getuid?.() !== 0,
  'links to files': canLinkToFiles,
  'pipes among its files': () => !isWindows,
  'signals that a program can answer': () => !isWindows,
};

/** Skips the running test where the system lacks this, and says so in the report. Comes first in the test. */
export function needs(what: keyof typeof HAS): void {
  TestRunner.getCurrentTest()?.context.skip(!HAS[what](), `This system has no ${what}`);
}
