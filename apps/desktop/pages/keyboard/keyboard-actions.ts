/**
 * Holds the fixed table of keyboard actions: how each is labelled and grouped, which hotkey it has
 * by default and how that key behaves. The table does not say what runs; screens register handlers
 * under the ids with the action registry. The registry walks `keyboardActions` in table order to
 * match a pressed key, and looks up a single action by id for its default hotkey. The id type is
 * derived from the table, so a new entry is at once a valid id.
 */
interface ActionDefinition {
  label: string;
  description?: string;
  category: 'General' | 'Navigation' | 'View' | 'Session List' | 'Chat';
  /**
   * Parts joined by `+`, with `mod` for Command on macOS and Control elsewhere. Null means no key:
   * the action can still be executed by id, and a user override can give it a key.
   */
  defaultHotkey: string | null;
  /** The area that the action serves. Matching does not consult it. */
  scope?: 'session-list' | 'chat';
  /** Lets the hotkey fire while the user types in a text field. */
  inputSafe?: boolean;
  /** A held key runs the action again and again. Without this it runs once. */
  repeats?: boolean;
}

/**
 * Position 3 with `third` gives the label "Switch to Workspace 3" and the hotkey `mod+3`. The
 * position must be a single digit, since the last part of a hotkey is compared with one key press:
 * `mod+10` would match none.
 */
function switchWorkspace(position: number, ordinal: string): ActionDefinition {
  return {
    label: `Switch to Workspace ${position}`,
    description: `Switch to the ${ordinal} workspace in the workspace switcher list`,
    category: 'Navigation',
    defaultHotkey: `mod+${position}`,
    inputSafe: true,
  };
}

/** The order matters: of the actions that share a hotkey, the first one that is enabled takes the key. */
const DEFINITIONS = {
  'app.newChat': {
    label: 'New Chat',
    description: 'Create a new chat session',
    category: 'General',
    defaultHotkey: 'mod+n',
    inputSafe: true,
  },
  'app.settings': {
    label: 'Settings',
    description: 'Open application settings',
    category: 'General',
    defaultHotkey: 'mod+,',
    inputSafe: true,
  },
  'app.toggleTheme': {
    label: 'Toggle Theme',
    description: 'Switch between light and dark mode',
    category: 'General',
    defaultHotkey: 'mod+shift+a',
    inputSafe: true,
  },
  'app.keyboardShortcuts': {
    label: 'Keyboard Shortcuts',
    description: 'Show keyboard shortcuts reference',
    category: 'General',
    defaultHotkey: 'mod+/',
    inputSafe: true,
  },
  'app.commandPalette': {
    label: 'Command Palette',
    description: 'Open the command palette',
    category: 'General',
    defaultHotkey: 'mod+k',
    inputSafe: true,
  },
  'app.quit': {
    label: 'Quit',
    description: 'Quit the application',
    category: 'General',
    defaultHotkey: 'mod+q',
    inputSafe: true,
  },
  'app.find': {
    label: 'Find in Page',
    description: 'Search for text in the current page',
    category: 'General',
    defaultHotkey: 'mod+f',
    inputSafe: true,
  },
  'nav.focusSidebar': { label: 'Focus Sidebar', category: 'Navigation', defaultHotkey: null },
  'nav.focusSessionList': { label: 'Focus Session List', category: 'Navigation', defaultHotkey: null },
  'nav.focusChat': { label: 'Focus Chat', category: 'Navigation', defaultHotkey: null },
  'nav.switchWorkspace1': switchWorkspace(1, 'first'),
  'nav.switchWorkspace2': switchWorkspace(2, 'second'),
  'nav.switchWorkspace3': switchWorkspace(3, 'third'),
  'nav.switchWorkspace4': switchWorkspace(4, 'fourth'),
  'nav.switchWorkspace5': switchWorkspace(5, 'fifth'),
  'nav.switchWorkspace6': switchWorkspace(6, 'sixth'),
  'nav.switchWorkspace7': switchWorkspace(7, 'seventh'),
  'nav.switchWorkspace8': switchWorkspace(8, 'eighth'),
  'nav.switchWorkspace9': switchWorkspace(9, 'ninth'),
  'nav.nextZone': {
    label: 'Focus Next Zone',
    category: 'Navigation',
    defaultHotkey: 'f6',
    inputSafe: true,
    repeats: true,
  },
  'nav.goBack': {
    label: 'Go Back',
    description: 'Navigate to previous session',
    category: 'Navigation',
    defaultHotkey: 'mod+[',
    inputSafe: true,
    repeats: true,
  },
  'nav.goForward': {
    label: 'Go Forward',
    description: 'Navigate to next session',
    category: 'Navigation',
    defaultHotkey: 'mod+]',
    inputSafe: true,
    repeats: true,
  },
  'nav.goBackAlt': {
    label: 'Go Back',
    description: 'Navigate to previous session (arrow key)',
    category: 'Navigation',
    defaultHotkey: 'mod+left',
    repeats: true,
  },
  'nav.goForwardAlt': {
    label: 'Go Forward',
    description: 'Navigate to next session (arrow key)',
    category: 'Navigation',
    defaultHotkey: 'mod+right',
    repeats: true,
  },
  'nav.returnToSessions': {
    label: 'Return to Sessions',
    description: 'Return to the active session view',
    category: 'Navigation',
    defaultHotkey: 'escape',
    inputSafe: true,
  },
  'view.toggleSidebar': { label: 'Toggle Sidebar', category: 'View', defaultHotkey: 'mod+b' },
  'view.toggleFocusMode': {
    label: 'Toggle Focus Mode',
    description: 'Hide both sidebars for distraction-free work',
    category: 'View',
    defaultHotkey: 'mod+.',
    inputSafe: true,
  },
  'sessionList.selectAll': {
    label: 'Select All Sessions',
    category: 'Session List',
    defaultHotkey: 'mod+a',
    scope: 'session-list',
  },
  'sessionList.clearSelection': {
    label: 'Clear Selection',
    category: 'Session List',
    defaultHotkey: 'escape',
    scope: 'session-list',
    inputSafe: true,
  },
  'chat.stopProcessing': {
    label: 'Stop Processing',
    description: 'Cancel the current agent task (double-press)',
    category: 'Chat',
    defaultHotkey: 'escape',
    scope: 'chat',
    inputSafe: true,
  },
  'session.archive': {
    label: 'Archive Chat',
    description: 'Archive the current chat session',
    category: 'Chat',
    defaultHotkey: 'mod+e',
    inputSafe: true,
  },
} satisfies Record<string, ActionDefinition>;

/**
 * `satisfies` checks the entries without widening the keys, so this is a union of the literal ids
 * and a misspelt id does not compile.
 */
export type ActionId = keyof typeof DEFINITIONS;

/**
 * Entries that leave out `repeats` or `inputSafe` lack the property in the table's narrow type.
 * Here both are optional, so they read as undefined and count as false.
 */
export interface KeyboardAction extends ActionDefinition {
  id: ActionId;
}

function isActionId(id: string): id is ActionId {
  // Looks at own keys only: `toString`, which the table inherits, is no action id.
  return Object.hasOwn(DEFINITIONS, id);
}

export function getKeyboardAction(id: ActionId): KeyboardAction {
  // Makes a fresh, shallow copy on each call. The spread comes after the id, but no definition has
  // an `id` that could replace it.
  return { id, ...DEFINITIONS[id] };
}

/**
 * `Object.keys` answers keys like these in the order they were written, which gives actions with
 * the same hotkey their rank. Escape is offered to `nav.returnToSessions` first, then to
 * `sessionList.clearSelection`, then to `chat.stopProcessing`, and an action without an enabled
 * handler passes it on.
 */
export const keyboardActions: readonly KeyboardAction[] = Object.keys(DEFINITIONS)
  .filter(isActionId)
  .map(getKeyboardAction);

/** Categories in order of first appearance, for the shortcut reference. */
export const actionsByCategory = Map.groupBy(keyboardActions, (action) => action.category);
