import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { DevToolsPipe } from './devtools-pipe';
import { findBrowser } from './find-browser';
import { launchCommand } from './system-command';

const CLOSE_TIMEOUT_MS = 5000;
const KEPT_ERROR_OUTPUT = 2000;

const SWITCHES = [
  '--remote-debugging-pipe',
  // Keeps the browser running, without a window, for as long as the pipe is open.
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--class=Ostral',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-networking',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-breakpad',
  '--disable-component-update',
  '--disable-extensions',
  '--disable-sync',
  // The pages' origin looks public to the browser, which would keep them from loopback servers.
  '--disable-features=LocalNetworkAccessChecks,Translate,MediaRouter,BackForwardCache,OverscrollHistoryNavigation',
  '--hide-crash-restore-bubble',
  // The profile holds no secret, so the browser need not ask for the system's keychain.
  '--password-store=basic',
  '--use-mock-keychain',
];

const FIRST_PREFERENCES = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

/** The user's browser, run on a profile of its own. It ends by itself when this process does. */
export class BrowserProcess {
  readonly pipe: DevToolsPipe;
  readonly exited: Promise<void>;
  /** The end of what the browser printed. */
  #errorOutput = '';
  readonly #executable = findBrowser();
  readonly #commonArgs: string[];
  readonly #child: ChildProcess;
  /** Those that have yet to hand their window over. */
  readonly #launchers = new Set<ChildProcess>();
  #isClosing = false;

  constructor(profileDir: string, extraArgs: string[]) {
    prepareProfile(profileDir);
    this.#commonArgs = [
      `--user-data-dir=${profileDir}`,
      // No bar about switches or automation above the page.
      '--test-type',
      // The browser cannot set up its sandbox as root, and refuses to start unless told so.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ];
    this.#child = spawn(this.#executable, [...this.#commonArgs, ...SWITCHES, ...extraArgs], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // In a group of its own, so that Ctrl+C in a terminal reaches only the application, which quits in order.
      detached: process.platform !== 'win32',
    });
    this.exited = new Promise((resolve) =>
      this.#child.once('exit', () => resolve()).once('error', () => resolve()),
    );
    const [, , errors, output, input] = this.#child.stdio;
    if (!(output instanceof Writable && input instanceof Readable))
      throw new Error('The browser has no pipe');
    this.pipe = new DevToolsPipe(output, input);
    errors?.on('data', (text) => {
      this.#errorOutput = (this.#errorOutput + text).slice(-KEPT_ERROR_OUTPUT);
    });
  }

  /** Why it would not start. */
  get failure(): string {
    const { DISPLAY, WAYLAND_DISPLAY } = process.env;
    if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY)
      return 'There is no display to open them on. Set DISPLAY or WAYLAND_DISPLAY. In a container, Xvfb can supply one.';
    return this.#errorOutput.trim();
  }

  /**
   * Only the command line gives a window without tabs and address bar. The running browser takes it over. Where that
   * has just ended, this one becomes a browser itself, and would keep the profile from the next launch without the
   * pipe, which ends it with this process.
   */
  requestAppWindow(url: string, onFailure: (error: Error) => void): void {
    if (this.#isClosing) {
      onFailure(new Error('The browser is closing'));
      return;
    }
    const args = [...this.#commonArgs, '--remote-debugging-pipe', `--app=${url}`];
    const child = spawn(this.#executable, args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
    this.#launchers.add(child);
    const forget = () => this.#launchers.delete(child);
    child.once('exit', forget).once('error', forget).once('error', onFailure);
    for (const stream of child.stdio) stream?.on('error', () => {});
  }

  /** Opens a link in the user's own copy of this browser, which may go on after this process. */
  openForUser(url: string): Promise<void> {
    return launchCommand({ command: this.#executable, args: [url] });
  }

  /** Lets the browser write the pages' storage before it goes. */
  async close(): Promise<void> {
    this.#isClosing = true;
    // The pipe ends one that becomes a browser only after this process, and a launch at once would meet it.
    await Promise.allSettled([...this.#launchers].map(kill));
    this.pipe.root.post('Browser.close');
    const timer = setTimeout(() => this.#child.kill('SIGKILL'), CLOSE_TIMEOUT_MS);
    await this.exited;
    clearTimeout(timer);
  }
}

async function kill(child: ChildProcess): Promise<void> {
  child.kill('SIGKILL');
  await once(child, 'exit');
}

function prepareProfile(profileDir: string): void {
  const preferences = join(profileDir, 'Default', 'Preferences');
  if (existsSync(preferences)) return;
  mkdirSync(join(profileDir, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(preferences, JSON.stringify(FIRST_PREFERENCES));
}
