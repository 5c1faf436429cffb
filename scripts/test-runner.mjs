import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { ensureInstalled, pinnedNode, root } from './install.mjs';
import { asOrdinaryUser } from './ordinary-user.mjs';
import { ensureSystemPackages } from './system-packages.mjs';

/** Runs a command in the repository, and ends this process with its status when it fails. */
export function run([command, ...args], variables = {}) {
  const PATH = join(root, 'node_modules/.bin') + delimiter + process.env.PATH;
  const env = { ...process.env, PATH, ...variables };
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', env });
  if (error) throw error;
  if (status !== 0) process.exit(status ?? 1);
}

/** Installs what is missing. The answer runs a script of node_modules as an ordinary user with an empty home. */
export function prepareTestRunner() {
  ensureInstalled();
  ensureSystemPackages();
  const asUser = asOrdinaryUser();

  const HOME = mkdtempSync(join(tmpdir(), 'ostral-tests-'));
  process.on('exit', () => rmSync(HOME, { recursive: true, force: true }));
  return (entry, ...args) =>
    run([...asUser, pinnedNode, join(root, 'node_modules', entry), ...args], {
      HOME,
      USERPROFILE: HOME,
    });
}
