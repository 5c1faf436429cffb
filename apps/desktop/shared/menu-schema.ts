/**
 * Describes the Edit, View and Window menus as plain data, built once while the module loads. Each
 * entry is a role, an action or a separator, and its `type` tells which. Two small builders fill
 * in what follows from their arguments: the channel of a role, and the three spellings of an
 * action's shortcut. The order of `items` is the order of the entries.
 */
interface Shown {
  label: string;
  icon: string;
  shortcutDisplayMac?: string;
  shortcutDisplayOther?: string;
}

/** A standard operation of the platform. `ipcChannel` is the request that performs it for a page. */
interface RoleItem extends Shown {
  type: 'role';
  role: keyof typeof ROLE_CHANNELS;
  ipcChannel: (typeof ROLE_CHANNELS)[keyof typeof ROLE_CHANNELS];
}

/** A command of the application. `ipcChannel` is the event that tells the focused page to act. */
interface ActionItem extends Shown {
  type: 'action';
  id: string;
  shortcut: string;
  ipcChannel: 'MENU_FIND' | 'MENU_TOGGLE_FOCUS_MODE' | 'MENU_TOGGLE_SIDEBAR';
}

/**
 * A separator has no label, icon or channel, so code that walks `items` has to check `type` before
 * it reads them.
 */
export type MenuSchemaItem = RoleItem | ActionItem | { type: 'separator' };

interface MenuSchema {
  id: string;
  label: string;
  icon: string;
  items: MenuSchemaItem[];
}

/**
 * The one list of roles: the types of `role` and `ipcChannel` derive from it, and `as const` keeps
 * them exact strings. It has to stand above the menus, which read it through `roleItem` during
 * loading; a `const` cannot be read before its own line has run.
 */
const ROLE_CHANNELS = {
  undo: 'MENU_UNDO',
  redo: 'MENU_REDO',
  cut: 'MENU_CUT',
  copy: 'MENU_COPY',
  paste: 'MENU_PASTE',
  selectAll: 'MENU_SELECT_ALL',
  zoomIn: 'MENU_ZOOM_IN',
  zoomOut: 'MENU_ZOOM_OUT',
  resetZoom: 'MENU_ZOOM_RESET',
  minimize: 'MENU_MINIMIZE',
  zoom: 'MENU_MAXIMIZE',
} as const;

const SEPARATOR = { type: 'separator' } as const;

/**
 * Takes the channel from the table, because the type alone would accept a role paired with another
 * role's channel.
 */
function roleItem(
  role: RoleItem['role'],
  label: string,
  icon: string,
  shortcutDisplayMac?: string,
  shortcutDisplayOther?: string,
): RoleItem {
  return {
    type: 'role',
    role,
    label,
    icon,
    shortcutDisplayMac,
    shortcutDisplayOther,
    ipcChannel: ROLE_CHANNELS[role],
  };
}

function actionItem(
  id: string,
  label: string,
  icon: string,
  key: string,
  ipcChannel: ActionItem['ipcChannel'],
): ActionItem {
  // One key gives all three forms: "B" becomes "CmdOrCtrl+B" to register, "⌘B" to show on a Mac
  // and "Ctrl+B" to show elsewhere.
  const shortcuts = {
    shortcut: `CmdOrCtrl+${key}`,
    shortcutDisplayMac: `⌘${key}`,
    shortcutDisplayOther: `Ctrl+${key}`,
  };
  return { type: 'action', id, label, icon, ipcChannel, ...shortcuts };
}

export const EDIT_MENU: MenuSchema = {
  id: 'edit',
  label: 'Edit',
  icon: 'Pencil',
  items: [
    roleItem('undo', 'Undo', 'Undo2', '⌘Z', 'Ctrl+Z'),
    roleItem('redo', 'Redo', 'Redo2', '⌘⇧Z', 'Ctrl+Shift+Z'),
    SEPARATOR,
    roleItem('cut', 'Cut', 'Scissors', '⌘X', 'Ctrl+X'),
    roleItem('copy', 'Copy', 'Copy', '⌘C', 'Ctrl+C'),
    roleItem('paste', 'Paste', 'ClipboardPaste', '⌘V', 'Ctrl+V'),
    SEPARATOR,
    roleItem('selectAll', 'Select All', 'TextSelect', '⌘A', 'Ctrl+A'),
    SEPARATOR,
    actionItem('find', 'Find…', 'Search', 'F', 'MENU_FIND'),
  ],
};

export const VIEW_MENU: MenuSchema = {
  id: 'view',
  label: 'View',
  icon: 'Eye',
  items: [
    roleItem('zoomIn', 'Zoom In', 'ZoomIn', '⌘+', 'Ctrl++'),
    roleItem('zoomOut', 'Zoom Out', 'ZoomOut', '⌘-', 'Ctrl+-'),
    roleItem('resetZoom', 'Reset Zoom', 'RotateCcw', '⌘0', 'Ctrl+0'),
    SEPARATOR,
    actionItem('toggleFocusMode', 'Toggle Focus Mode', 'Focus', '.', 'MENU_TOGGLE_FOCUS_MODE'),
    actionItem('toggleSidebar', 'Toggle Sidebar', 'PanelLeft', 'B', 'MENU_TOGGLE_SIDEBAR'),
  ],
};

/**
 * The role `zoom` here acts on the window and goes out as `MENU_MAXIMIZE`; the zoom roles of the
 * View menu are separate ones.
 */
export const WINDOW_MENU: MenuSchema = {
  id: 'window',
  label: 'Window',
  icon: 'AppWindow',
  items: [roleItem('minimize', 'Minimize', 'Minimize2', '⌘M', ''), roleItem('zoom', 'Maximize', 'Maximize2')],
};
