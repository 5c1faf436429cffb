import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { accessSync, constants } from 'node:fs';
import { win32 } from 'node:path';

const MACOS_CHROME_APP = '/Applications/Google Chrome.app';
const LINUX_NAMES = ['google-chrome', 'google-chrome-stable', 'chromium-browser', 'chromium'];
const LINUX_FOLDERS = ['/usr/bin', '/usr/local/bin', '/snap/bin'];

export class ChromeNotInstalledError extends Error {
  override readonly name = 'ChromeNotInstalledError';

  constructor() {
    super('Chrome not found. Please install Google Chrome to use the browser.');
  }
}

/** What finding and starting Chrome asks of the operating system. */
export interface ChromeSystem {
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
  canRun(path: string): boolean;
  /** Detached, so that the browser does not share the application's signals. */
  start(command: string, args: string[]): Promise<ChildProcess>;
}

export const localSystem: ChromeSystem = {
  platform: process.platform,
  env: process.env,
  canRun(path) {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  },
  async start(command, args) {
    const child = spawn(command, args, { detached: true, stdio: 'ignore' });
    await once(child, 'spawn');
    child.unref();
    return child;
  },
};

function candidates({ platform, env }: ChromeSystem): string[] {
  if (platform === 'darwin') return [MACOS_CHROME_APP];
  if (platform === 'linux')
    return LINUX_NAMES.flatMap((name) => LINUX_FOLDERS.map((folder) => `${folder}/${name}`));
  if (platform !== 'win32') return [];
  return [
    env.PROGRAMFILES ?? 'C:\\Program Files',
    env['PROGRAMFILES(X86)'] ?? 'C:\\Program Files (x86)',
    env.LOCALAPPDATA ?? (env.USERPROFILE && win32.join(env.USERPROFILE, 'AppData/Local')),
  ].flatMap((folder) => (folder ? win32.join(folder, 'Google/Chrome/Application/chrome.exe') : []));
}

export function profileArguments(profileDir: string): string[] {
  return [`--user-data-dir=${profileDir}`, '--no-first-run', '--no-default-browser-check'];
}

/** Starts a visible Chrome. On macOS the system starts it, and there is no child process to answer. */
export async function startChrome(system: ChromeSystem, args: string[]): Promise<ChildProcess | undefined> {
  const executable = candidates(system).find((path) => system.canRun(path));
  if (!executable) throw new ChromeNotInstalledError();
  if (system.platform !== 'darwin') return system.start(executable, args);
  await system.start('open', ['-na', 'Google Chrome', '--args', ...args]);
  return undefined;
}
