// Plain JavaScript, because a fresh clone runs it on whatever Node the machine has.
import { execSync } from 'node:child_process';
import { statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** The pinned Node, which everything but these first scripts runs on. */
export const pinnedNode = join(
  root,
  'node_modules/node/bin',
  process.platform === 'win32' ? 'node.exe' : 'node',
);

const installedLock = join(root, 'node_modules/.package-lock.json');

/** When the file last changed; 0 when there is none. An unpacked archive brings old modification times. */
export function modifiedAt(path) {
  const { mtimeMs, ctimeMs } = statSync(path, { throwIfNoEntry: false }) ?? { mtimeMs: 0, ctimeMs: 0 };
  return Math.max(mtimeMs, ctimeMs);
}

/** Runs a step whose command prints its own errors. A failure ends with the advice, not with a stack of ours. */
export function runStep(step, advice) {
  try {
    step();
  } catch {
    console.error(`\n${advice}`);
    process.exit(1);
  }
}

export function isInstalled() {
  return (
    modifiedAt(pinnedNode) > 0 && modifiedAt(installedLock) >= modifiedAt(join(root, 'package-lock.json'))
  );
}

/** Installs the dependencies when they are missing or older than the lock file. */
export function ensureInstalled() {
  if (isInstalled()) return;
  console.log('Installing dependencies. This takes a minute or two…');
  // Quiet about the libraries that want a newer Node than this one: they run on the pinned one.
  runStep(
    () => execSync('npm install --include=dev --loglevel=error', { cwd: root, stdio: 'inherit' }),
    'The dependencies could not be installed. Mend what npm reports above, and run this again.',
  );
  // With npm's install scripts switched off, the pinned Node is not in place yet.
  if (modifiedAt(pinnedNode) === 0)
    runStep(
      () => execSync('npm rebuild node --ignore-scripts=false', { cwd: root, stdio: 'inherit' }),
      'Node could not be put in place. Mend what npm reports above, and run this again.',
    );
  // npm can write the lock file after this one.
  const now = new Date();
  if (modifiedAt(installedLock) > 0) utimesSync(installedLock, now, now);
}
