import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { ensureInstalled, pinnedNode, root } from './install.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

const isRoot = process.getuid?.() === 0;

// The agent engine refuses to run as root. In a user namespace the tests are an ordinary user who still owns
// the checkout, so nothing has to be copied or given away.
const AS_ORDINARY_USER = ['unshare', '--user', '--map-user=1000', '--map-group=1000'];

/** Runs a command in the repository, and ends this process with its status when it fails. */
export function run([command, ...args], variables = {}) {
  const PATH = join(root, 'node_modules/.bin') + delimiter + process.env.PATH;
  const env = { ...process.env, PATH, ...variables };
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', env });
  if (error) throw error;
  if (status !== 0) process.exit(status ?? 1);
}

function requireOrdinaryUser() {
  const [command, ...args] = AS_ORDINARY_USER;
  try {
    execFileSync(command, [...args, 'true']);
  } catch {
    console.error(
      'The tests cannot run as root here, because user namespaces are off. Run them as an ordinary user.',
    );
    process.exit(1);
  }
}

/** Installs what is missing. The answer runs a script of node_modules as an ordinary user with an empty home. */
export function prepareTestRunner() {
  ensureInstalled();
  ensureSystemPackages();
  if (isRoot) requireOrdinaryUser();

  const HOME = mkdtempSync(join(tmpdir(), 'ostral-tests-'));
  process.on('exit', () => rmSync(HOME, { recursive: true, force: true }));
  return (entry, ...args) =>
    run([...(isRoot ? AS_ORDINARY_USER : []), pinnedNode, join(root, 'node_modules', entry), ...args], {
      HOME,
    });
}
