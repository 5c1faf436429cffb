import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import { type BrowserContext, chromium, expect, type Page } from '@playwright/test';
import type { DialogAnswer } from '../scripted-desktop';
import { SCRIPTED_API_KEY } from '../scripted-model';
import type { PortSet } from './port-set';
import type { MainContext, RemoteReply } from './remote-control';

// A busy machine takes many times as long. These only end what hangs.
const START_TIMEOUT_MS = 180_000;
const QUIT_TIMEOUT_MS = 60_000;

export interface AppCommand {
  executable: string;
  args: string[];
  home: string;
  env: Record<string, string>;
}

/** One run of the application, with Playwright attached to its windows. */
export class RunningApp {
  /** Resolves with the exit code. */
  readonly exited: Promise<number | null>;
  /** What the main process has printed. */
  output = '';
  /** Uncaught errors and console errors of its pages. */
  readonly pageErrors: string[] = [];
  readonly #child: ChildProcess;
  readonly #replies = new Map<number, (reply: RemoteReply) => void>();
  #lastCallId = 0;
  #hasExited = false;
  #attached: Promise<BrowserContext> | undefined;

  constructor(
    { executable, args, home, env }: AppCommand,
    readonly ports: PortSet,
  ) {
    this.#child = spawn(executable, args, { cwd: home, env, stdio: ['ignore', 'pipe', 'pipe', 'ipc'] });
    for (const stream of [this.#child.stdout, this.#child.stderr]) {
      stream?.on('data', (text) => {
        this.output += text;
      });
    }
    this.#child.on('message', (reply: RemoteReply) => this.#replies.get(reply.id)?.(reply));
    this.exited = new Promise((resolve) =>
      this.#child.once('exit', (code) => {
        this.#hasExited = true;
        for (const [id, settle] of this.#replies) settle({ id, error: 'The application has exited' });
        resolve(code);
      }),
    );
  }

  /** The open windows' pages of one HTML entry, oldest first. */
  async pages(name = 'index'): Promise<Page[]> {
    const context = await this.#attach();
    return context.pages().filter((page) => page.url().includes(`/${name}.html`));
  }

  /** Waits for a window to have loaded its page. */
  async window(name = 'index', index = 0): Promise<Page> {
    const page = await this.#waitFor(
      `a window with ${name}.html`,
      async () => (await this.pages(name))[index],
    );
    await page.waitForLoadState();
    return page;
  }

  /** Runs a function in the main process. It is sent as text, so it can use only its arguments. */
  inMain<Result, Arg = undefined>(
    run: (context: MainContext, arg: Arg) => Result,
    arg?: Arg,
  ): Promise<Awaited<Result>> {
    const id = ++this.#lastCallId;
    return new Promise((resolve, reject) => {
      this.#replies.set(id, (reply) => {
        this.#replies.delete(id);
        if ('error' in reply) reject(new Error(reply.error));
        else resolve(reply.value as Awaited<Result>);
      });
      this.#child.send({ id, source: String(run), arg }, (error) => error && reject(error));
    });
  }

  /** Queues the user's answer to the next dialog. A dialog without one is cancelled. */
  answerNextDialog(answer: DialogAnswer): Promise<void> {
    return this.inMain(({ desktop }, queued: DialogAnswer) => desktop.answerNextDialog(queued), answer);
  }

  /** What the application has shown to the user or handed to the operating system so far. */
  desktop() {
    return this.inMain(({ desktop }) => ({
      dialogs: desktop.shownDialogs,
      notifications: desktop.shownNotifications.map(({ title, body }) => ({ title, body })),
      openedUrls: desktop.openedUrls,
      openedPaths: desktop.openedPaths,
      revealedPaths: desktop.revealedPaths,
    }));
  }

  /** Plays the user in the browser: submits the local backend's sign-in page that the application opened. */
  async completeSignIn(modelUrl: string, name = 'Ada Lovelace'): Promise<void> {
    const url = await this.#waitFor('the sign-in page to be opened', async () =>
      (await this.desktop()).openedUrls.findLast((opened) => opened.includes('/signin')),
    );
    const body = new URLSearchParams({ name, apiKey: SCRIPTED_API_KEY, baseUrl: modelUrl });
    const answer = await fetch(url, { method: 'POST', headers: { origin: new URL(url).origin }, body });
    expect(answer.ok, await answer.text()).toBe(true);
  }

  /** Quits as the user would, and fails when the application does not end. */
  async quit(): Promise<number | null> {
    if (this.#hasExited) return this.exited;
    await this.inMain(({ host }) => void setImmediate(() => host.app.quit())).catch(() => {});
    let killed = false;
    const timer = setTimeout(() => {
      killed = this.#child.kill('SIGKILL');
    }, QUIT_TIMEOUT_MS);
    const code = await this.exited;
    clearTimeout(timer);
    if (killed) throw new Error('The application did not quit');
    return code;
  }

  /** Ends the main process without warning, as a crash would. */
  async kill(): Promise<void> {
    this.#child.kill('SIGKILL');
    await this.exited;
    await expect.poll(() => this.#isDebuggable(), { timeout: QUIT_TIMEOUT_MS }).toBe(false);
  }

  /** One picture of each open page, for the report of a failed test. */
  async screenshots(): Promise<Buffer[]> {
    const pages = (await this.#attached?.catch(() => undefined))?.pages() ?? [];
    const pictures = await Promise.all(
      pages.map((page) => page.screenshot({ timeout: 5000 }).catch(() => undefined)),
    );
    return pictures.filter((picture) => picture !== undefined);
  }

  #attach() {
    this.#attached ??= (async () => {
      await this.#waitFor('the browser', async () => (await this.#isDebuggable()) || undefined);
      const browser = await chromium.connectOverCDP(`http://127.0.0.1:${this.ports.debugging}`, {
        noDefaults: true,
      });
      const [context] = browser.contexts();
      if (!context) throw new Error('The browser has no profile');
      context.setDefaultTimeout(START_TIMEOUT_MS);
      // Without a listener Playwright accepts the prompt by which the host learns of an attempt to close.
      context.on('dialog', () => {});
      context.on('weberror', (failure) =>
        this.pageErrors.push(failure.error().stack ?? failure.error().message),
      );
      // The browser says this of a window that closes before it has loaded.
      const isHarmless = (text: string) => text.startsWith("Blocked attempt to show a 'beforeunload'");
      context.on('console', (message) => {
        const text = message.text();
        if (message.type() === 'error' && !isHarmless(text)) this.pageErrors.push(text);
      });
      return context;
    })();
    return this.#attached;
  }

  #isDebuggable(): Promise<boolean> {
    return fetch(`http://127.0.0.1:${this.ports.debugging}/json/version`).then(
      (answer) => answer.ok,
      () => false,
    );
  }

  async #waitFor<Value>(what: string, find: () => Promise<Value | undefined>): Promise<Value> {
    const deadline = Date.now() + START_TIMEOUT_MS;
    while (!this.#hasExited && Date.now() < deadline) {
      const value = await find();
      if (value !== undefined) return value;
      await delay(25);
    }
    throw new Error(`Waited in vain for ${what}. The application printed:\n${this.output}`);
  }
}
