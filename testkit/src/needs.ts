import { existsSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { TestRunner } from 'vitest';

const isWindows = process.platform === 'win32';

/** Windows keeps these to administrators and developers. */
function canLinkToFiles(): boolean {
  const link = join(tmpdir(), `ostral-link-${process.pid}`);
  try {
    symlinkSync(import.meta.filename, link);
    return realpathSync(link) === realpathSync(import.meta.filename);
  } catch {
    return false;
  } finally {
    rmSync(link, { force: true });
  }
}

/** What not every system has, or not for every user. */
const HAS = {
  'files that are closed to their owner': () => !isWindows && process.getuid?.() !== 0,
  'file names with a colon': () => !isWindows,
  'files that are named by their drive': () => isWindows,
  'folders that are locked while a process works in them': () => isWindows,
  'folders that can go while a process works in them': () => !isWindows,
  'links to files': canLinkToFiles,
  'pipes among its files': () => !isWindows,
};

/** Skips the running test where the system lacks this, or this path, and says so in the report. Comes first in a test. */
export function needs(what: keyof typeof HAS | `/${string}`): void {
  const has = what in HAS ? HAS[what as keyof typeof HAS]() : existsSync(what);
  TestRunner.getCurrentTest()?.context.skip(!has, `This system has no ${what}`);
}
