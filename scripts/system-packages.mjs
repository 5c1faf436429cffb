// Plain JavaScript, because a fresh clone runs it on whatever Node the machine has.
import { execSync, spawnSync } from 'node:child_process';

/** Each Debian package that the tests need, with the commands that show it is not missing. */
const NEEDED = {
  chromium: [process.env.OSTRAL_BROWSER, 'chromium', 'chromium-browser', 'google-chrome', 'microsoft-edge'],
  xvfb: ['Xvfb'],
  openbox: ['openbox'],
  sqlite3: ['sqlite3'],
  python3: ['python3'],
  git: ['git'],
  procps: ['ps'],
};

const exists = (command) =>
  Boolean(command) && spawnSync('sh', ['-c', 'command -v "$0"', command]).status === 0;

/** Installs them where that needs no password, and otherwise stops with the line that does. */
export function ensureSystemPackages() {
  if (process.platform !== 'linux') return;
  const missing = Object.keys(NEEDED).filter((name) => !NEEDED[name].some(exists));
  if (missing.length === 0) return;

  const install = `apt-get install -y ${missing.join(' ')}`;
  if (process.getuid() !== 0 || !exists('apt-get')) {
    console.error(`The tests need ${missing.join(', ')}. On Debian or Ubuntu: sudo ${install}`);
    process.exit(1);
  }
  execSync(`apt-get update -qq && ${install} -qq`, {
    stdio: 'inherit',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
}
