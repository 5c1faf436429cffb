/*
 * Creates regular windows, overlays and floating panels, each an ElectronWindow that is added to
 * the shared list with the same web preferences. Overlays and panels both go through openOverlay,
 * which gives them a fixed, transparent look, and then differ in their frame, type and behaviour
 * across workspaces. The floating part also reports which application becomes active.
 */
import { type BrowserWindowConstructorOptions, screen, systemPreferences } from 'electron';
import { z } from 'zod';
import type { FloatingWindowsFacet } from '../facets/floating-windows';
import type { OverlayOptions, WindowsFacet } from '../facets/windows';
import type { WindowList } from '../window-list';
import { ElectronWindow } from './electron-window';

/**
 * The user can neither move nor resize such a window, so its place is up to the bounds it is
 * given.
 */
const FIXED_AND_TRANSPARENT: BrowserWindowConstructorOptions = {
  transparent: true,
  backgroundColor: '#00000000',
  hasShadow: false,
  roundedCorners: false,
  resizable: false,
  movable: false,
  minimizable: false,
  maximizable: false,
  fullscreenable: false,
  alwaysOnTop: true,
};

/**
 * Covers just the part of the notification's user info that is read here. A process need not have
 * a bundle identifier, so the fields are optional.
 */
const Activation = z.object({
  NSWorkspaceApplicationKey: z.object({
    bundleIdentifier: z.string().optional(),
    processIdentifier: z.number().optional(),
  }),
});

export function createElectronWindows(list: WindowList<ElectronWindow>, preload: string) {
  // The page runs in a sandbox without Node and in a context apart from the preload script, so it
  // reaches the host through what that script exposes.
  const webPreferences = { preload, contextIsolation: true, sandbox: true, nodeIntegration: false };

  /** Its page is laid out in points of the screen, so it stays at 100% when Electron zooms all pages of one host name. */
  function openOverlay({ page, bounds }: OverlayOptions, options: BrowserWindowConstructorOptions) {
    // Later entries win: bounds and options may override the fixed look, but the web preferences
    // come last and can't be replaced.
    const window = new ElectronWindow(page, {
      ...FIXED_AND_TRANSPARENT,
      ...bounds,
      ...options,
      webPreferences,
    });
    // A new page is zoomed again.
    window.native?.webContents.on('dom-ready', () => window.native?.webContents.setZoomMode('disabled'));
    return list.add(window);
  }

  const windows: WindowsFacet = {
    ...list.lookups,
    supportsTransparency: true,
    // A traffic light position asks for a hidden title bar with inset buttons. Without one the
    // window keeps its title bar, and its menu bar hides until Alt is pressed.
    create: ({ page, iconPath, ...options }) =>
      list.add(
        new ElectronWindow(page, {
          ...options,
          ...(iconPath && { icon: iconPath }),
          ...(options.trafficLightPosition ? { titleBarStyle: 'hiddenInset' } : { autoHideMenuBar: true }),
          webPreferences,
        }),
      ),
    createOverlay(options) {
      // With a hidden title bar it stays a regular window, listed in the application switcher.
      const window = openOverlay(
        options,
        process.platform === 'win32' ? { frame: false } : { titleBarStyle: 'hidden' },
      );
      window.setLevel('floating');
      // On macOS a hidden title bar still leaves its buttons visible, so they are removed here.
      // Elsewhere the call does nothing.
      window.setTrafficLightsVisible(false);
      return window;
    },
  };

  const floatingWindows: FloatingWindowsFacet = {
    create(options) {
      // On macOS a panel can take input without making the application active, so the user's
      // current application stays in front.
      const window = openOverlay(options, {
        type: 'panel',
        frame: false,
        skipTaskbar: true,
        hiddenInMissionControl: true,
      });
      window.native?.setHiddenInMissionControl(true);
      // Without skipTransformProcessType Electron would change the type of the process, which
      // hides the windows and the Dock icon for a moment.
      window.native?.setVisibleOnAllWorkspaces(true, {
        visibleOnFullScreen: true,
        skipTransformProcessType: true,
      });
      window.setLevel('floating');
      return window;
    },
    getCursorPosition: () => screen.getCursorScreenPoint(),
    onApplicationActivated(listener) {
      const id = systemPreferences.subscribeWorkspaceNotification(
        'NSWorkspaceDidActivateApplicationNotification',
        (_event, userInfo) => {
          // User info of another shape gives undefined instead of an exception, and the listener
          // is still called, with both fields undefined.
          const application = Activation.safeParse(userInfo).data?.NSWorkspaceApplicationKey;
          listener({ bundleId: application?.bundleIdentifier, processId: application?.processIdentifier });
        },
      );
      // The subscription lasts until the caller runs this function.
      return () => systemPreferences.unsubscribeWorkspaceNotification(id);
    },
  };

  return { windows, floatingWindows };
}
