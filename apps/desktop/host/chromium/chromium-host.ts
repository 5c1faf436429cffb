import { join } from 'node:path';
import { readOstralEnv } from '@ostral/contract/bridge/page-bridge';
import { ChannelHub } from '../channel-hub';
import { Emitter } from '../emitter';
import type { AppEvents } from '../facets/app';
import type { WindowOptions } from '../facets/windows';
import type { Host } from '../host';
import type { HostOptions } from '../host-options';
import { PageServer } from '../page-server';
import { WindowList } from '../window-list';
import { Browser, PAGE_ORIGIN } from './browser';
import { BrowserDisplays } from './browser-displays';
import { BrowserProcess } from './browser-process';
import { createChromiumApp } from './chromium-app';
import { ChromiumWindow } from './chromium-window';
import { createChromiumDialogs } from './dialogs/chromium-dialogs';
import { DialogWindows } from './dialogs/dialog-windows';
import { saveDownloads } from './downloads';
import { type BridgeScripts, readBridgeScripts } from './page-link';
import { PageNotifications } from './page-notifications';
import { createSystemPower } from './system-power';
import { createSystemShell } from './system-shell';

export interface ChromiumHostOptions extends HostOptions {
  /** Further switches for the browser. */
  browserArgs?: string[];
  /** For an application that always begins with a window, but has work to do before it can ask for it. */
  opensFirstWindowEarly?: boolean;
  /** Facets to use in place of the host's own, also for what the host itself asks, as where to save a download. */
  replace?: Partial<Host>;
}

/** A desktop shell made of Node and the user's Chrome, Chromium or Edge. */
export function createChromiumHost(options: ChromiumHostOptions): Host {
  const { reportFailure } = options;
  const events = new Emitter<AppEvents>();
  const appearance = new Emitter<{ changed: [dark: boolean] }>();
  const channels = new ChannelHub(reportFailure);
  const pages = new PageServer(options);
  const displays = new BrowserDisplays();
  const windows = new WindowList<ChromiumWindow>(() => events.emit('allWindowsClosed'));
  const notifications = new PageNotifications(() => windows.getAll().find((window) => window.isLive()));
  const dialogWindows = new DialogWindows(() => running().browser);
  let browserProcess: BrowserProcess | undefined;
  let started: { browser: Browser; scripts: BridgeScripts } | undefined;
  let dark = false;

  function running() {
    if (!started) throw new Error('There are no windows before the application is ready');
    return started;
  }

  /**
   * A link that the user opens from the browser's own menu comes as a new tab here. macOS hands links, and clicks on the
   * Dock's icon, to whichever copy of a browser runs: to this one as well. A click there shows as the browser's own
   * new-tab page.
   */
  function onOutsidePage(url: string): void {
    // A relative link means nothing to another browser.
    if (url.startsWith(`${PAGE_ORIGIN}/`)) return;
    if (/^(https?|file):/.test(url))
      browserProcess?.openForUser(url).catch((error) => reportFailure('Could not open a link:', error));
    else if (process.platform === 'darwin') events.emit('activate');
  }

  async function startBrowser(userDataDir: string): Promise<void> {
    browserProcess = new BrowserProcess(join(userDataDir, 'window-profile'), options.browserArgs ?? []);
    const browser = new Browser(
      browserProcess,
      async (request) => (await dialogWindows.respond(request)) ?? pages.respond(request),
      onOutsidePage,
    );
    try {
      await browser.start();
    } catch (cause) {
      throw new Error(`The browser that shows Ostral's windows did not start.\n${browserProcess.failure}`, {
        cause,
      });
    }
    if (options.opensFirstWindowEarly) browser.openNextWindowEarly();
    await Promise.all([
      displays.follow(browser.root),
      saveDownloads(browser.root, join(userDataDir, 'downloads'), host.dialogs),
    ]);
    const scripts = readBridgeScripts(options.paths.build, {
      origin: PAGE_ORIGIN,
      env: readOstralEnv(process.env),
      versions: {
        node: process.versions.node,
        chrome: browser.product.replace(/^.*\//, ''),
        shell: browser.product,
      },
    });
    started = { browser, scripts };
    void browserProcess.exited.then(() => {
      if (started) host.app.quit();
    });
  }

  async function closeBrowser(): Promise<void> {
    started = undefined;
    // Its windows go with it, but the application has already taken leave of them.
    for (const window of windows.getAll()) window.silence();
    await browserProcess?.close();
  }

  function onDarkMode(isDark: boolean): void {
    if (isDark === dark) return;
    dark = isDark;
    appearance.emit('changed', dark);
  }

  function createWindow(windowOptions: WindowOptions): ChromiumWindow {
    const onNotificationEnded = (id: number, clicked: boolean) => notifications.end(id, clicked);
    const deps = { ...running(), channels, reportFailure, onDarkMode, onNotificationEnded };
    return windows.add(new ChromiumWindow(windows.nextId(), windowOptions, deps));
  }

  function dialogArea(parentId: number | undefined) {
    const parent = parentId === undefined ? windows.lookups.getFocused() : windows.lookups.get(parentId);
    return parent?.getBounds() ?? displays.getPrimary().workArea;
  }

  const host: Host = {
    app: createChromiumApp(options, {
      events,
      getWindows: windows.lookups.getAll,
      startBrowser,
      closeBrowser,
    }),
    channels,
    windows: {
      ...windows.lookups,
      create: createWindow,
      createOverlay: ({ page, bounds }) => createWindow({ page, ...bounds }),
      supportsTransparency: false,
    },
    dialogs: createChromiumDialogs(dialogWindows, dialogArea),
    shell: createSystemShell(process.platform),
    appearance: { on: appearance.on, isDark: () => dark },
    displays,
    power: createSystemPower(options),
    thumbnails: {
      setHandler(handler) {
        pages.thumbnailHandler = handler;
      },
    },
    notifications,
    ...options.replace,
  };
  return host;
}
