/*
 * Finds an installed Chrome and starts it, either as an ordinary window or under control through
 * pipes. The candidate paths depend on the platform, and the first that can be run wins; without
 * one, ChromeNotInstalledError is thrown. What is asked of the operating system goes through
 * ChromeSystem, so a caller can pass another implementation in place of localSystem.
 */
import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { win32 } from 'node:path';
import { isUsableBrowser } from '@ostral/host/executable';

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
  start(command: string, args: string[], stdio?: StdioOptions): Promise<ChildProcess>;
}

export const localSystem: ChromeSystem = {
  platform: process.platform,
  env: process.env,
  canRun: isUsableBrowser,
  async start(command, args, stdio = 'ignore') {
    const child = spawn(command, args, { detached: true, stdio });
    // Waits until the process really exists; if it cannot be started, its error event makes once
    // reject.
    await once(child, 'spawn');
    // Lets the application exit while the browser still runs.
    child.unref();
    return child;
  },
};

function candidates({ platform, env }: ChromeSystem): string[] {
  if (platform === 'darwin') return [`${MACOS_CHROME_APP}/Contents/MacOS/Google Chrome`];
  // Names take precedence over folders: google-chrome is looked for in all three folders before
  // google-chrome-stable.
  if (platform === 'linux')
    return LINUX_NAMES.flatMap((name) => LINUX_FOLDERS.map((folder) => `${folder}/${name}`));
  if (platform !== 'win32') return [];
  // The per-user folder is left out when neither LOCALAPPDATA nor USERPROFILE is set; the other
  // two have fixed fallbacks.
  return [
    env.PROGRAMFILES ?? 'C:\\Program Files',
    env['PROGRAMFILES(X86)'] ?? 'C:\\Program Files (x86)',
    env.LOCALAPPDATA ?? (env.USERPROFILE && win32.join(env.USERPROFILE, 'AppData/Local')),
  ].flatMap((folder) => (folder ? win32.join(folder, 'Google/Chrome/Application/chrome.exe') : []));
}

export function profileArguments(profileDir: string): string[] {
  return [`--user-data-dir=${profileDir}`, '--no-first-run', '--no-default-browser-check'];
}

function findExecutable(system: ChromeSystem): string {
  const executable = candidates(system).find((path) => system.canRun(path));
  if (!executable) throw new ChromeNotInstalledError();
  return executable;
}

/** Starts a visible Chrome that nobody drives. */
export async function startChrome(system: ChromeSystem, args: string[]): Promise<void> {
  const executable = findExecutable(system);
  // On macOS, open starts Chrome by name, and -n asks for a new instance, since one already
  // running would not take the arguments. The executable is looked up even so, which gives a
  // missing Chrome the usual error.
  if (system.platform !== 'darwin') await system.start(executable, args);
  else await system.start('open', ['-na', 'Google Chrome', '--args', ...args]);
}

/** Starts a Chrome that is driven through the last two of its streams, and that ends when they close. */
export function startPipedChrome(system: ChromeSystem, args: string[]): Promise<ChildProcess> {
  // Streams 3 and 4 are the pipes: Chrome reads commands from 3 and writes its replies to 4.
  return system.start(
    findExecutable(system),
    ['--remote-debugging-pipe', ...args],
    ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  );
}
