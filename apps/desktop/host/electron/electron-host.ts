/*
 * Assembles the Electron implementation of the host from its facets. One window list is the shared
 * state: the window factories add to it, and dialogs, menus, the badge and file drags find their
 * native windows in it by id. The page server and the channel hub are connected to Electron's
 * protocols and messages before the host is returned.
 */
import { join } from 'node:path';
import { app as electronApp } from 'electron';
import { ChannelHub } from '../channel-hub';
import type { Host } from '../host';
import type { HostOptions } from '../host-options';
import { findNativeWindowReader } from '../native-window-reader';
import { PageServer } from '../page-server';
import { WindowList } from '../window-list';
import { applicationsFolder, createElectronApp, deepLinks } from './electron-app';
import { createElectronDialogs, type FindWindow } from './electron-dialogs';
import { createElectronFileDrag, createSystemThumbnail, electronShell } from './electron-files';
import { createElectronMenus } from './electron-menus';
import { createElectronBadge, createElectronNotifications, dock } from './electron-notifications';
import {
  capture,
  createElectronAppearance,
  createElectronDisplays,
  createElectronPowerMonitor,
  devices,
  power,
  privacy,
} from './electron-system';
import { createElectronUpdates } from './electron-updates';
import type { ElectronWindow } from './electron-window';
import { createElectronWindows } from './electron-windows';
import { servePages } from './page-transport';

/** The host of packaged builds. Create it while the entry script loads, before Electron is ready. */
export function createElectronHost({ devServerUrl, ...given }: HostOptions): Host {
  // A variable must not put other pages in front of the bridge of an installed application.
  const options = { ...given, devServerUrl: electronApp.isPackaged ? undefined : devServerUrl };
  const channels = new ChannelHub(options.reportFailure);
  const pages = new PageServer(options);
  const list = new WindowList<ElectronWindow>();
  // Both factories get the same list, so an id finds an overlay or a floating panel just as it
  // finds a regular window.
  const { windows, floatingWindows } = createElectronWindows(
    list,
    join(options.paths.build, 'bridge', 'preload.cjs'),
  );
  // No id, an id that the list does not know and a window already destroyed all give undefined, so
  // the facets have one case to handle.
  const findWindow: FindWindow = (id) => (id === undefined ? undefined : list.lookups.get(id)?.native);
  // This registers the page schemes, which Electron accepts only before it is ready, so it must
  // not move behind an await.
  servePages(pages, channels);

  // The spread at the end adds nothing when the platform is not macOS, since spreading false has
  // no effect. Those facets are then absent from the host, and its users must check for them.
  return {
    // No window may hold up a quit that is decided, nor be recorded as closed by the user.
    app: createElectronApp(options, () => {
      for (const window of list.getAll()) window.silence();
    }),
    channels,
    windows,
    dialogs: createElectronDialogs(findWindow),
    shell: electronShell,
    appearance: createElectronAppearance(),
    displays: createElectronDisplays(),
    power,
    thumbnails: {
      // The handler goes to the page server because that is what answers requests of the thumbnail
      // scheme.
      setHandler(handler) {
        pages.thumbnailHandler = handler;
      },
      createFromFile: process.platform === 'linux' ? undefined : createSystemThumbnail,
    },
    notifications: createElectronNotifications(),
    deepLinks,
    menus: createElectronMenus(findWindow),
    badge: createElectronBadge(findWindow),
    fileDrag: createElectronFileDrag(findWindow),
    powerMonitor: createElectronPowerMonitor(),
    devices,
    capture,
    updates: createElectronUpdates(),
    ...(process.platform === 'darwin' && {
      dock,
      privacy,
      floatingWindows,
      windowReader: findNativeWindowReader(options.paths.resources),
      applicationsFolder,
    }),
  };
}
