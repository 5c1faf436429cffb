// Installs what is missing, builds what has changed, and opens the application. With --electron, under Electron.
import { execFileSync, spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { ensureInstalled, isInstalled, modifiedAt, pinnedNode, root, runStep } from './install.mjs';
import { appAsOrdinaryUser } from './ordinary-user.mjs';
import { passSignals } from './pass-signals.mjs';
import { announceRunning, isRunningFromHere } from './start-lock.mjs';
import { userEnvironment } from './user-environment.mjs';

const SOURCES = ['apps', 'packages', 'resources', 'scripts'];
/** The SDK says at every spawn that its permission callback goes unused. The agent's questions do arrive by it. */
const SHADOWED_CALLBACK_WARNING = 'CLAUDE_SDK_CAN_USE_TOOL_SHADOWED';
/**
 * An absolute OSTRAL_BUILD_DIR is taken as it is, a relative one from the repository. An empty one
 * counts as unset.
 */
const buildDir = resolve(root, process.env.OSTRAL_BUILD_DIR || 'dist/app');

/**
 * Whether anything in the folder is newer than the given time. The folder's own time counts as
 * well, because a deleted file leaves no other trace. The search ends at the first newer entry.
 */
function changedSince(dir, time) {
  return (
    modifiedAt(dir) > time ||
    readdirSync(dir, { withFileTypes: true }).some((entry) => {
      const path = join(dir, entry.name);
      if (!entry.isDirectory()) return modifiedAt(path) > time;
      // Installed packages are left out at any depth. The lock file stands for them in isBuilt.
      return entry.name !== 'node_modules' && changedSince(path, time);
    })
  );
}

function runScript(path, advice) {
  runStep(() => execFileSync(pinnedNode, [join(root, path)], { stdio: 'inherit' }), advice);
}

/**
 * Compares the time of the build's `built` file with the lock file and the sources. An equal time
 * still counts as built.
 */
function isBuilt() {
  const builtAt = modifiedAt(join(buildDir, 'built'));
  return (
    modifiedAt(join(root, 'package-lock.json')) <= builtAt &&
    !SOURCES.some((dir) => changedSince(join(root, dir), builtAt))
  );
}

function ensureBuilt() {
  if (isBuilt()) return;
  console.log('Building…');
  runScript('scripts/build.ts', 'The build failed. Mend what it reports above, and run this again.');
}

/** Electron's package comes without the binary. Its installer does nothing when that is there. */
function ensureElectron() {
  // With this variable Electron's package runs the binary in that folder, so none has to be
  // downloaded.
  if (process.env.ELECTRON_OVERRIDE_DIST_PATH) return;
  console.log('Looking for Electron, which is downloaded the first time…');
  runScript(
    'node_modules/electron/install.js',
    'Electron could not be downloaded. Check your connection and run this again, or use `npm start`, which does not need it.',
  );
}

function refuse(reason) {
  console.error(reason);
  process.exit(1);
}

/**
 * Comes first, so that a refused root user has changed nothing. The answer is an empty list or the
 * command that goes before Node.
 */
const asUser = appAsOrdinaryUser();
if (/[#?]/.test(root))
  refuse(
    `Ostral cannot be built in ${root}, because of the "#" or "?" in the path. Move or rename the folder.`,
  );
// The start lock's socket path is relative to the repository, so this has to come before the lock
// is asked for or announced.
process.chdir(root);
const isOpen = await isRunningFromHere();
// A second start may go on while the application is open, but only if the install and the build
// below will find nothing to do.
if (isOpen && !(isInstalled() && isBuilt()))
  refuse('Ostral is already starting or open. Wait for it, or quit it to start the new version.');
// Before the install and the build, which a second start would break.
if (!isOpen) announceRunning();

const usesElectron = process.argv.includes('--electron');
ensureInstalled();
if (usesElectron) ensureElectron();
ensureBuilt();

/**
 * The switch is for this script alone. Given `--electron --foo`, the application gets only
 * `--foo`.
 */
const givenArgs = process.argv.slice(2).filter((arg) => arg !== '--electron');
const entry = usesElectron
  ? [join(root, 'node_modules/electron/cli.js'), join(buildDir, 'electron-main.js')]
  : [`--disable-warning=${SHADOWED_CALLBACK_WARNING}`, join(buildDir, 'main.js')];
/**
 * The command is the first item of the whole list: `unshare` for root, otherwise the pinned Node.
 */
const [command, ...args] = [...asUser, pinnedNode, ...entry, ...givenArgs];
const app = spawn(command, args, { stdio: 'inherit', env: userEnvironment() });
passSignals(app);
// The code is null when a signal ended the application, which is passed on as 1.
app.on('exit', (code) => process.exit(code ?? 1));
