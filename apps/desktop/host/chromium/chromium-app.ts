/*
 * Supplies the application-wide part of the Chromium host: name and data folder, lifecycle events,
 * single-instance locks, browser start and process exit. The caller passes in the emitter and the
 * functions that start and close the browser; this code decides when they run. The data folder is
 * derived from the current name, so setName must come before the locks are requested or whenReady
 * is called. Leaving goes from quit, which listeners can prevent, to exit, which closes the
 * browser, releases the locks and ends the process.
 */
import type { Server } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { type Emitter, proceedsUnlessPrevented } from '../emitter';
import type { AppEvents, AppFacet } from '../facets/app';
import type { HostWindow } from '../facets/windows';
import type { HostOptions } from '../host-options';
import { takeInstanceLock } from '../single-instance';

interface ChromiumAppDeps {
  events: Emitter<AppEvents>;
  getWindows(): HostWindow[];
  startBrowser(userDataDir: string): Promise<void>;
  closeBrowser(): Promise<void>;
}

function applicationDataDir(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  if (process.platform === 'win32') return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

export function createChromiumApp(options: HostOptions, deps: ChromiumAppDeps): AppFacet {
  const { events } = deps;
  let name = 'Ostral';
  let ready: Promise<void> | undefined;
  const locks: Server[] = [];
  let lockAttempt: Promise<boolean> | undefined;
  let exiting = false;
  const secondInstanceHeard = Promise.withResolvers<void>();

  async function onSecondInstance(argv: string[]): Promise<void> {
    // The lock can be taken before the main process has loaded, and a sign-in link must not be lost meanwhile.
    await secondInstanceHeard.promise;
    // There is no dock icon to click, so launching again is the way back to an application without windows.
    if (deps.getWindows().length === 0) events.emit('activate');
    events.emit('secondInstance', argv);
  }

  async function takeLocks(): Promise<boolean> {
    // The Set drops the second path when both are the same string, so one folder is locked once.
    for (const folder of new Set([app.getUserDataPath(), options.getDataFolder()])) {
      const lock = await takeInstanceLock(folder, process.argv, onSecondInstance);
      if (!lock) return false;
      locks.push(lock);
    }
    return true;
  }

  const app: AppFacet = {
    platform: process.platform,
    isPackaged: false,
    version: options.version,
    argv: process.argv,
    paths: { ...options.paths, packageResources: options.paths.application, executable: process.execPath },
    devServerUrl: options.devServerUrl,
    scriptRuntime: { command: process.execPath, env: {} },
    on(eventName, listener) {
      // Launches held back in onSecondInstance resume in a microtask, by which time the listener
      // below is registered. Resolving again for a later listener changes nothing.
      if (eventName === 'secondInstance') secondInstanceHeard.resolve();
      return events.on(eventName, (...args) => {
        if (!exiting) listener(...args);
      });
    },
    setName(newName) {
      name = newName;
    },
    getName: () => name,
    getUserDataPath: () => join(applicationDataDir(), name),
    requestSingleInstanceLock() {
      // Later and concurrent calls share the first attempt and its result, so the locks are not
      // taken twice.
      lockAttempt ??= takeLocks();
      return lockAttempt;
    },
    async releaseSingleInstanceLock() {
      for (const lock of locks) lock.close();
    },
    whenReady() {
      // The folder is read at the first call and the start is shared from then on. During an exit
      // a failed start becomes a promise that never settles, so callers neither continue nor see
      // an error.
      ready ??= deps.startBrowser(app.getUserDataPath()).catch((error) => {
        // Whoever quits in these first moments ends the browser as well, which is no failure to report.
        if (exiting) return new Promise(() => {});
        throw error;
      });
      return ready;
    },
    focus() {
      const windows = deps.getWindows();
      if (!windows.some((window) => window.isFocused())) windows[0]?.focus();
    },
    quit() {
      if (proceedsUnlessPrevented((event) => events.emit('beforeQuit', event))) app.exit(0);
    },
    exit(code) {
      if (exiting) return;
      // Set before the browser closes, so that whenReady can tell a start cut short by exiting
      // from a real failure. A second exit returns above and the first code stands.
      exiting = true;
      void deps.closeBrowser().finally(async () => {
        await app.releaseSingleInstanceLock();
        process.exit(code);
      });
    },
  };

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => app.quit());
  return app;
}
