/*
 * Groups the flat members of the bridge by desktop concern, such as notifications, menu or
 * updates. The forwarders are built once, at import, and each call then goes through the
 * `ipcClient` proxy, which finds the member on the window's bridge and wraps its failures. No
 * state is kept here.
 */
import type { PageBridge } from '@ostral/contract/bridge/page-bridge';
import { ipcClient } from './ipc-client';

function createPlatformServices(bridge: PageBridge) {
  /** Reads the member only when it is called, so that this module loads on a page without a bridge. */
  function forward<Name extends keyof PageBridge>(name: Name) {
    // `bridge[name]` must stay inside this arrow: read while the object is being built, it would
    // make the proxy throw on a page without a bridge. `platformServices.menu.quit()`, for
    // example, reads `menuQuit` at that moment and hands back its result as it is.
    return (...args: Parameters<PageBridge[Name]>): ReturnType<PageBridge[Name]> =>
      Reflect.apply(bridge[name], bridge, args);
  }

  // The menu entries drop their prefix, so `menu.copy` forwards to `menuCopy`; in the other groups
  // the names match the bridge. A name that the contract lacks does not compile.
  return {
    notifier: {
      onNotificationShown: forward('onNotificationShown'),
      updateBadgeCount: forward('updateBadgeCount'),
      clearBadgeCount: forward('clearBadgeCount'),
      setDockIconWithBadge: forward('setDockIconWithBadge'),
      onBadgeDraw: forward('onBadgeDraw'),
    },
    windowControls: {
      closeWindow: forward('closeWindow'),
      confirmCloseWindow: forward('confirmCloseWindow'),
      cancelCloseWindow: forward('cancelCloseWindow'),
      delayCloseWindow: forward('delayCloseWindow'),
      onCloseRequested: forward('onCloseRequested'),
      onWindowFocusChange: forward('onWindowFocusChange'),
    },
    menu: {
      quit: forward('menuQuit'),
      minimize: forward('menuMinimize'),
      maximize: forward('menuMaximize'),
      zoomIn: forward('menuZoomIn'),
      zoomOut: forward('menuZoomOut'),
      zoomReset: forward('menuZoomReset'),
      toggleDevTools: forward('menuToggleDevTools'),
      undo: forward('menuUndo'),
      redo: forward('menuRedo'),
      cut: forward('menuCut'),
      copy: forward('menuCopy'),
      paste: forward('menuPaste'),
      selectAll: forward('menuSelectAll'),
    },
    fileDialogs: {
      openFileDialog: forward('openFileDialog'),
      readFileAttachment: forward('readFileAttachment'),
      stageActionCardAttachment: forward('stageActionCardAttachment'),
      generateThumbnail: forward('generateThumbnail'),
    },
    updates: {
      checkForUpdates: forward('checkForUpdates'),
      downloadUpdate: forward('downloadUpdate'),
      installUpdate: forward('installUpdate'),
      scheduleIdleInstall: forward('scheduleIdleInstall'),
      dismissUpdate: forward('dismissUpdate'),
      getDismissedUpdateVersion: forward('getDismissedUpdateVersion'),
      onUpdateAvailable: forward('onUpdateAvailable'),
      onUpdateDownloadProgress: forward('onUpdateDownloadProgress'),
    },
    system: {
      getGitBranch: forward('getGitBranch'),
      getHomeDir: forward('getHomeDir'),
      getSystemTheme: forward('getSystemTheme'),
      onSystemThemeChange: forward('onSystemThemeChange'),
    },
  };
}

export const platformServices = createPlatformServices(ipcClient);
