/*
 * Builds the application menu on an in-memory host and chooses its commands by their labels, as a
 * user would. The menu is caught by a stand-alone menus object that setUp puts into the host,
 * while windows, zoom and settings come from the fixtures. The cases check which window a command
 * reaches, that zoom is shared, and when the debug menu is there.
 */
import type { MenuItem } from '@ostral/host/facets/menus';
import { getSetting } from '@ostral/shared/config/settings';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test } from 'vitest';
import { UpdateService } from '../auto-update/update-service';
import { setUpWindows } from '../window/windows.fixture';
import { createApplicationMenu } from './application-menu';

function setUp(app: Parameters<typeof createMemoryHost>[0]) {
  setUpWorkspace();
  const windows = setUpWindows(createMemoryHost(app));
  let menu: MenuItem[] | null = null;
  const menus = {
    // Keeps the latest menu, so that find and choose also see one that was rebuilt after setUp.
    setApplicationMenu(items: MenuItem[] | null) {
      menu = items;
    },
    setContextMenu() {},
  };
  const host = { ...windows.host, menus };
  const { windowManager, zoom } = windows;
  createApplicationMenu({
    host,
    zoom,
    windowManager,
    updateService: new UpdateService(host),
    signOut: async () => {},
  });
  // Looks at the top-level menus and one level below them. Where the platform gets no menu, the
  // result is undefined.
  const find = (label: string) =>
    menu
      ?.flatMap((item) => ('submenu' in item ? [item, ...item.submenu] : []))
      .find((item) => 'label' in item && item.label === label);
  function choose(label: string): void {
    const item = find(label);
    if (!item || !('click' in item)) throw new Error(`The menu has no command "${label}"`);
    item.click();
  }
  return { ...windows, find, choose };
}

test('commands go to the focused window, and a new window needs a workspace', () => {
  const { open, choose, windowManager } = setUp({ platform: 'darwin' });
  const [signIn, main] = [open({ workspaceId: '', route: '/login' }), open({ workspaceId: 'w1' })];

  // The sign-in window belongs to no workspace, so the command has nothing to open a window for.
  signIn.focus();
  choose('New Window');
  expect(windowManager.getAllWindows()).toHaveLength(1);

  main.focus();
  choose('Find…');
  // This relies on the onboarding setting being "done", without which the command does nothing.
  choose('New Window');
  expect([signIn, main].map((window) => window.received('MENU_FIND').length)).toEqual([0, 1]);
  expect(windowManager.getAllWindowsForWorkspace('w1')).toHaveLength(2);
});

test('the zoom of the menu is that of the settings, in every window', () => {
  const { open, choose } = setUp({ platform: 'darwin' });
  const [first, second] = [open({ workspaceId: 'w1' }), open({ workspaceId: 'w1' })];
  first.focus();
  choose('Zoom In');
  first.pressControlKey('=');
  // One step comes from the menu and one from the keyboard, and both count towards the same level.
  // The comparison is exact, so an unrounded 1.1 + 0.1, which is 1.2000000000000002, would fail.
  expect([first.zoomFactor, second.zoomFactor, getSetting('zoomLevel')]).toEqual([1.2, 1.2, 1.2]);
});

// The Linux row has no debug menu although it is not packaged, because no menu is set there at
// all.
test.each([
  ['darwin', false, true],
  ['darwin', true, false],
  ['linux', false, false],
] as const)('on %s, packaged %s, a debug menu is there: %s', (platform, isPackaged, expected) => {
  expect(setUp({ platform, isPackaged }).find('Debug') !== undefined).toBe(expected);
});
