import type { Server } from 'node:net';
import { join, resolve } from 'node:path';
import { app } from 'electron';
import { Emitter } from '../emitter';
import type { AppEvents, AppFacet, ApplicationsFolderFacet, DeepLinksFacet } from '../facets/app';
import type { HostOptions } from '../host-options';
import { takeInstanceLock } from '../single-instance';

/** The `appId` of the packaging configuration, which the installer gives to the Start menu's shortcut. */
const APP_ID = 'app.ostral.desktop';

function relaunch(): void {
  const { APPIMAGE } = process.env;
  app.relaunch({
    // A link that this run was started with has been followed.
    args: process.argv.slice(1).filter((argument) => argument.startsWith('-')),
    // What an AppImage runs lies on a mount that ends with it.
    ...(APPIMAGE && { execPath: APPIMAGE }),
  });
}

/** `onEnding` runs once the process is sure to end, before its windows go. */
export function createElectronApp(options: HostOptions, onEnding: () => void): AppFacet {
  // Windows shows notifications only from a process whose id matches a shortcut's.
  if (process.platform === 'win32' && app.isPackaged) app.setAppUserModelId(APP_ID);
  const events = new Emitter<AppEvents>();
  let dataLock: Promise<Server | null> | undefined;
  app
    .on('before-quit', (event) => {
      events.emit('beforeQuit', event);
      if (!event.defaultPrevented) onEnding();
    })
    .on('window-all-closed', () => events.emit('allWindowsClosed'))
    .on('activate', () => events.emit('activate'))
    .on('browser-window-created', (_event, window) => {
      // Windows announces a log-off to the windows alone. A quit would start the installer of a waiting update, and
      // Windows would end that halfway, with the old version gone.
      const announce = () => events.emit('sessionEnding');
      window.on('query-session-end', announce).on('session-end', announce);
    })
    .on('second-instance', (_event, argv) => events.emit('secondInstance', argv));

  return {
    platform: process.platform,
    isPackaged: app.isPackaged,
    version: options.version,
    argv: process.argv,
    paths: { ...options.paths, packageResources: process.resourcesPath, executable: app.getPath('exe') },
    devServerUrl: options.devServerUrl,
    scriptRuntime: { command: process.execPath, env: { ELECTRON_RUN_AS_NODE: '1' } },
    on: events.on,
    setName(name) {
      app.setName(name);
      app.setPath('userData', join(app.getPath('appData'), name));
    },
    getName: () => app.getName(),
    getUserDataPath: () => app.getPath('userData'),
    async requestSingleInstanceLock() {
      if (!app.requestSingleInstanceLock()) return false;
      // Electron's own lock knows the application by its name. Another build of another name can use the same data.
      dataLock ??= takeInstanceLock(options.getDataFolder(), process.argv, (argv) =>
        events.emit('secondInstance', argv),
      );
      return (await dataLock) !== null;
    },
    async releaseSingleInstanceLock() {
      app.releaseSingleInstanceLock();
      (await dataLock)?.close();
    },
    whenReady: () => app.whenReady(),
    getProcessFigures: () =>
      app.getAppMetrics().map(({ memory }) => ({ workingSetKb: memory.workingSetSize })),
    focus: () => app.focus({ steal: true }),
    quit: () => app.quit(),
    relaunch: app.isPackaged ? relaunch : undefined,
    exit(code) {
      onEnding();
      app.exit(code);
    },
  };
}

export const deepLinks: DeepLinksFacet = {
  registerScheme(scheme) {
    const [, script] = process.argv;
    if (!process.defaultApp) app.setAsDefaultProtocolClient(scheme);
    else if (script) app.setAsDefaultProtocolClient(scheme, process.execPath, [resolve(script)]);
  },
  onOpenUrl(listener) {
    const forward = (event: Electron.Event, url: string) => {
      event.preventDefault();
      listener(url);
    };
    app.on('open-url', forward);
    return () => void app.off('open-url', forward);
  },
};

export const applicationsFolder: ApplicationsFolderFacet = {
  containsApplication: () => app.isInApplicationsFolder(),
  moveApplication: () =>
    app.moveToApplicationsFolder({ conflictHandler: (conflict) => conflict === 'exists' }),
};
