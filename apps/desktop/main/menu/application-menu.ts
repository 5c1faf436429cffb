/*
 * Builds the native menu bar and connects its items to windows, zoom and updates. Items for the
 * edit, view and window menus come from a schema and are translated by toNativeMenuItem, while the
 * others are written out here. Many commands do no work themselves but send an event to the
 * focused window, whose page acts on it. The menu is a snapshot: what is read while building stays
 * until the next rebuild, and what is read in a click handler is current.
 */
import type { EventKey } from '@ostral/contract/channel-signatures';
import { EDIT_MENU, type MenuSchemaItem, VIEW_MENU, WINDOW_MENU } from '@ostral/contract/menu-schema';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { MenuItem } from '@ostral/host/facets/menus';
import type { Host } from '@ostral/host/host';
import { getSetting, setSetting } from '@ostral/shared/config/settings';
import { mainLog } from '@ostral/shared/logging/logger';
import type { UpdateService } from '../auto-update/update-service';
import { broadcastInvalidation } from '../ipc/broadcast';
import type { WindowManager } from '../window/window-manager';
import type { Zoom } from '../window/zoom';

interface MenuDeps {
  host: Host;
  zoom: Zoom;
  windowManager: WindowManager;
  updateService: UpdateService;
  /** Stops the agents on the managed connection and forgets the user. */
  signOut(): Promise<void>;
}

const SEPARATOR: MenuItem = { type: 'separator' };

const FRESH_START_DETAIL =
  'Quit the app and run "npm run fresh-start" in the repository.\n\nThis deletes all configuration, credentials, workspaces and sessions.';

/**
 * The window is looked up at the click, not when the menu is built. With no window in focus the
 * command does nothing.
 */
function pushing({ windowManager }: MenuDeps, command: Extract<EventKey, `MENU_${string}`>): () => void {
  return () => windowManager.getFocusedWindow()?.send(command);
}

function toNativeMenuItem(deps: MenuDeps, item: MenuSchemaItem): MenuItem {
  if (item.type === 'separator') return SEPARATOR;
  const { label } = item;
  if (item.type === 'action')
    return { label, accelerator: item.shortcut, click: pushing(deps, item.ipcChannel) };
  // The zoom roles get click handlers of the app's own, which keep the windows and the saved
  // setting at one level. They are passed as bare functions, so they have to work without their
  // object as "this".
  switch (item.role) {
    case 'zoomIn':
      return { label, accelerator: 'CmdOrCtrl+Plus', click: deps.zoom.zoomIn };
    case 'zoomOut':
      return { label, accelerator: 'CmdOrCtrl+-', click: deps.zoom.zoomOut };
    case 'resetZoom':
      return { label, accelerator: 'CmdOrCtrl+0', click: deps.zoom.zoomReset };
    default:
      // The remaining roles are left to the platform, which supplies their behaviour.
      return { role: item.role };
  }
}

function installUpdate({ host, updateService }: MenuDeps, logPrefix: string): void {
  // A click handler has nobody to report a failure to, so it is logged under the prefix of the
  // menu it came from and shown in a dialog.
  updateService.installUpdate().catch((error) => {
    mainLog.error(`${logPrefix} Install failed:`, error);
    return host.dialogs.showMessageBox({
      type: 'error',
      message: 'The update could not be installed.',
      detail: toErrorMessage(error),
      buttons: ['OK'],
    });
  });
}

function appMenu(deps: MenuDeps): MenuItem[] {
  // Read once per build, so the update item changes its label, its action or its enabled state
  // only when the menu is built again.
  const { available, downloadState, latestVersion, cannotUpdateItself } = deps.updateService.getUpdateInfo();
  return [
    { role: 'about', label: 'About Ostral' },
    available && downloadState === 'ready'
      ? { label: `Install Update…\t【${latestVersion}】`, click: () => installUpdate(deps, '[menu]') }
      : {
          label: 'Check for Updates…',
          enabled: !cannotUpdateItself,
          click: pushing(deps, 'MENU_CHECK_FOR_UPDATES'),
        },
    SEPARATOR,
    { label: 'Settings...', accelerator: 'CmdOrCtrl+,', click: pushing(deps, 'MENU_OPEN_SETTINGS') },
    SEPARATOR,
    { role: 'hide', label: 'Hide Ostral' },
    { role: 'hideOthers' },
    { role: 'unhide' },
    SEPARATOR,
    { role: 'quit', label: 'Quit Ostral' },
  ];
}

function fileMenu(deps: MenuDeps): MenuItem[] {
  const { windowManager } = deps;
  // Checks the setting at each click, so the commands start to work when onboarding ends, without
  // a rebuild.
  const afterOnboarding = (command: () => void) => () => {
    if (getSetting('onboardingStep') === 'done') command();
  };
  function openWindow(): void {
    const focused = windowManager.getFocusedWindow();
    // A window without a workspace, such as the one for signing in, yields nothing here, and no
    // new window is opened.
    const workspaceId = focused && windowManager.getWorkspaceForWindow(focused.id);
    if (workspaceId) windowManager.createWindow({ workspaceId });
  }
  return [
    { label: 'New Chat', accelerator: 'CmdOrCtrl+N', click: afterOnboarding(pushing(deps, 'MENU_NEW_CHAT')) },
    { label: 'New Window', accelerator: 'CmdOrCtrl+Shift+N', click: afterOnboarding(openWindow) },
    SEPARATOR,
    { role: 'close' },
  ];
}

function debugMenu(deps: MenuDeps): MenuItem[] {
  return [
    {
      label: 'Check for Updates',
      // The result is awaited before the logger is called, so the line appears once the check has
      // finished.
      click: async () =>
        mainLog.info('[debug-menu] Update check result:', await deps.updateService.checkForUpdates()),
    },
    { label: 'Install Update', click: () => installUpdate(deps, '[debug-menu]') },
    SEPARATOR,
    {
      label: 'Restart Onboarding',
      async click() {
        // Signing out comes first: if it fails, the steps below are skipped and the onboarding
        // setting keeps its value.
        await deps.signOut();
        // Stored before the broadcast, so that a page which reads the configuration again in
        // response finds "welcome".
        setSetting('onboardingStep', 'welcome');
        broadcastInvalidation('config');
        // The focused window is determined here, after the wait for signing out, and may differ
        // from the one at the click.
        pushing(deps, 'MENU_SHOW_SIGNUP_FLOW')();
      },
    },
    SEPARATOR,
    {
      label: 'Reset to Defaults...',
      // Only shows the instructions. Nothing is reset by choosing this.
      click: () =>
        deps.host.dialogs.showMessageBox({
          type: 'info',
          message: 'Reset to Defaults',
          detail: FRESH_START_DETAIL,
          buttons: ['OK'],
        }),
    },
  ];
}

function buildMenu(deps: MenuDeps): MenuItem[] {
  const native = (items: MenuSchemaItem[]) => items.map((item) => toNativeMenuItem(deps, item));
  // Returns an empty list in a packaged app, so that spreading it adds nothing, not even a
  // separator. The items are passed in ready-made, which means debugMenu runs in either case.
  const inDevelopment = (...items: MenuItem[]) => (deps.host.app.isPackaged ? [] : items);
  return [
    { label: 'Ostral', submenu: appMenu(deps) },
    { label: 'File', submenu: fileMenu(deps) },
    { label: EDIT_MENU.label, submenu: native(EDIT_MENU.items) },
    {
      label: VIEW_MENU.label,
      submenu: [
        ...native(VIEW_MENU.items),
        ...inDevelopment(SEPARATOR, { role: 'reload' }, { role: 'forceReload' }, SEPARATOR, {
          role: 'toggleDevTools',
        }),
      ],
    },
    { label: WINDOW_MENU.label, submenu: [...native(WINDOW_MENU.items), SEPARATOR, { role: 'front' }] },
    ...inDevelopment({ label: 'Debug', submenu: debugMenu(deps) }),
    {
      label: 'Help',
      submenu: [
        {
          label: 'Keyboard Shortcuts',
          accelerator: 'CmdOrCtrl+/',
          click: pushing(deps, 'MENU_KEYBOARD_SHORTCUTS'),
        },
      ],
    },
  ];
}

/** Only macOS has a native menu. Elsewhere the pages offer the same commands. */
export function createApplicationMenu(deps: MenuDeps): void {
  const { app, menus } = deps.host;
  // Passing null rather than skipping the call leaves the other platforms explicitly without an
  // application menu. A host without the menus facet is passed over.
  const rebuildMenu = () => menus?.setApplicationMenu(app.platform === 'darwin' ? buildMenu(deps) : null);
  rebuildMenu();
  // Without this rebuild the item would go on offering to check for updates after one had been
  // downloaded.
  deps.updateService.on('ready', rebuildMenu);
}
