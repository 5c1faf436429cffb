/*
 * Drives the window manager, with its saving, restoring and closing, on an in-memory host whose
 * windows, displays, dialogs and opened links the tests can inspect. `setUpWindows` builds a
 * manager and an `open` function. A second call within a test plays the next start of the
 * application, which knows only what the first one saved. Tests that wait use fake timers, so
 * seconds pass at once.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Rectangle } from '@ostral/contract/rectangle';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { setConfigValue } from '@ostral/shared/config/config-file';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import type { MemoryWindow } from '@ostral/testkit/memory-host/memory-window';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { IntroOverlay } from '../intro/intro-overlay';
import { reopenLastWindow, restoreWindows } from './initial-windows';
import { loadWindowState } from './window-state';
import { setUpWindows } from './windows.fixture';

beforeEach(() => void setUpWorkspace());
// Also runs after a failed test, so that fake timers do not leak into the next one.
afterEach(() => vi.useRealTimers());

const at = (x: number) => ({ x, y: 40, width: 900, height: 700 });

test('two windows of one workspace come back with their own routes and bounds', () => {
  const { open } = setUpWindows();
  open({ workspaceId: 'w1', route: '/skills', bounds: at(10) });
  // No workspace has this id, so the entry must be dropped on restoring. It lies between the two
  // others to show that the later window still gets its own bounds and not those of its neighbour.
  open({ workspaceId: 'gone' });
  open({ workspaceId: 'w1', route: '/files', bounds: at(300), focused: true });
  open({ workspaceId: '', route: '/login' });

  // Stands for the next start: a new manager with no windows of its own.
  const { windowManager } = setUpWindows();
  restoreWindows(windowManager, {});

  expect(windowManager.getWindowStates()).toEqual([
    { type: 'main', workspaceId: 'w1', route: '/skills', bounds: at(10) },
    { type: 'main', workspaceId: 'w1', route: '/files', bounds: at(300), focused: true },
  ]);
});

test('a window comes back within reach after its display has gone, and a new one fits a small display', () => {
  const { open, host } = setUpWindows();
  const laptop = { x: 0, y: 0, width: 1366, height: 768 };
  const beside = { x: 1366, y: 0, width: 1920, height: 1080 };
  const placed = (bounds?: Rectangle) => open({ workspaceId: 'w1', bounds }).bounds;
  const connect = (...displays: Rectangle[]) => {
    host.state.displays = displays.map((bounds, id) => ({ id, bounds, workArea: bounds }));
  };
  // Spans 900 to 1900 and so crosses the border at 1366. Its corners, taken 24 pixels inwards,
  // still lie on one display or the other, so it stays where it was.
  const across = { x: 900, y: 20, width: 1000, height: 700 };
  // Reaches 8 pixels beyond the second display on each side, which is within the tolerance of 24.
  const maximized = { x: 1358, y: -8, width: 1936, height: 1096 };
  connect(laptop, beside);
  expect([across, maximized].map(placed)).toEqual([across, maximized]);
  connect(laptop);
  // The first keeps its size and moves left to 1366 - 1000 = 366. The second is larger than the
  // laptop's display in both directions, so it is cut to 1366 by 768 and starts at 0, 0.
  expect([across, maximized].map(placed)).toEqual([{ ...across, x: 366 }, laptop]);
  expect(placed()).toEqual(laptop);
});

test('the window closed last is remembered, and reopens on activation', () => {
  const { open, windowManager } = setUpWindows();
  const window = open({ workspaceId: 'w1', route: '/skills' });
  window.setBounds(at(70));
  // Only asks the page, which does not answer here. The bounds are noted at this moment, and the
  // forced close below plays the page's consent.
  window.close();
  windowManager.forceCloseWindow(window.id);

  expect(loadWindowState()?.windows).toMatchObject([{ route: '/skills', bounds: at(70) }]);
  reopenLastWindow(windowManager);
  expect(windowManager.getWindowStates()).toMatchObject([{ route: '/skills' }]);
});

test('a new user who closed every window gets the sign-in window back, also after an intro that broke or was closed', () => {
  vi.useFakeTimers();
  setConfigValue('workspaces', []);
  const { windowManager, host } = setUpWindows();
  // The host lists the intro's overlay as well, so sign-in windows are told apart by their route.
  const signIns = () =>
    host.windows.getAll().filter(({ id }) => windowManager.getRouteForWindow(id) === '/login');
  reopenLastWindow(windowManager);
  expect(signIns()).toHaveLength(1);
  signIns()[0]?.destroy();

  const intro = new IntroOverlay(host, windowManager);
  // The three ways in which the intro ends early: its page crashes, it is still there after a
  // minute, or it is closed.
  const breaks: ((overlay: MemoryWindow) => void)[] = [
    (overlay) => overlay.emit('crashed', { reason: 'oom', exitCode: 1 }),
    () => vi.advanceTimersByTime(60_000),
    (overlay) => overlay.close(),
  ];
  for (const breakDown of breaks) {
    intro.show();
    const [overlay] = host.windows.getAll();
    if (overlay) breakDown(overlay);
    expect(intro.isPlaying()).toBe(false);
    expect(signIns()).toHaveLength(1);
    // Leaves no window behind, so that the first one listed in the next round is the overlay.
    signIns()[0]?.destroy();
  }
});

test('a page that does not answer a close loses its window, and one that withdraws it, or is still at work, does not', () => {
  vi.useFakeTimers();
  const { open, windowManager } = setUpWindows();
  const [hung, withDialog] = [open({ workspaceId: 'w1' }), open({ workspaceId: 'w1' })];
  hung.close();
  withDialog.close();
  windowManager.cancelClose(withDialog.id);
  vi.advanceTimersByTime(9000);
  expect(hung.destroyed).toBe(false);
  // Asking again after 9 seconds must not start the wait anew: the window goes 10 seconds after
  // the first request.
  hung.close();
  vi.advanceTimersByTime(1000);

  expect([hung.destroyed, withDialog.destroyed]).toEqual([true, false]);
  // The withdrawn close left no timer behind, so this one gets a full 10 seconds. The delay at 9
  // seconds restarts them, and the window goes at 19.
  withDialog.close();
  vi.advanceTimersByTime(9000);
  windowManager.delayClose(withDialog.id);
  vi.advanceTimersByTime(9000);
  expect(withDialog.destroyed).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(withDialog.destroyed).toBe(true);
});

test('a crashed page is loaded anew, unless it keeps crashing', async () => {
  vi.useFakeTimers();
  const { open, host } = setUpWindows();
  const window = open({ workspaceId: 'w1' });
  const crash = (times: number, every: number) => {
    for (let time = 0; time < times; time++) {
      window.emit('crashed', { reason: 'oom', exitCode: 9 });
      vi.advanceTimersByTime(every);
    }
  };
  // The crashes lie 100 seconds apart, more than the minute after which earlier ones are
  // forgotten, so each counts as the first.
  crash(8, 100_000);
  expect(window.reloads).toBe(8);
  // These come 2 seconds apart, which leaves time for the reload after one second. Five of them
  // reload, making 8 + 5 = 13, and the sixth brings up the dialog.
  crash(6, 2000);
  expect(window.reloads).toBe(13);
  // The window is destroyed in a promise callback after the dialog, so advancing the timers alone
  // is not enough.
  await vi.waitFor(() => expect(window.destroyed).toBe(true));
  expect(host.desktop.shownDialogs).toMatchObject([{ detail: expect.stringContaining('oom') }]);
});

test('only web and mail links leave the application', () => {
  const { open, host } = setUpWindows();
  const window = open({ workspaceId: 'w1' });
  for (const url of ['file:///etc/passwd', 'ostral://x', 'https://example.com/'])
    window.emit('linkRefused', url);
  expect(host.desktop.openedUrls).toEqual(['https://example.com/']);
});

test('the zoom keys change every window, in exact tenths', () => {
  const { open } = setUpWindows();
  const [first, second] = [open({ workspaceId: 'w1' }), open({ workspaceId: 'w1' })];
  for (let step = 0; step < 3; step++) first.pressControlKey('-');
  // Read from the window that got no key press. Plain subtraction of 0.1 three times from 1 would
  // give 0.7000000000000001, which `toBe` refuses.
  expect(second.zoomFactor).toBe(0.7);
});

test('a session counts as viewed only while its window has the focus', () => {
  const { open, contexts, viewing } = setUpWindows();
  const window = open({ workspaceId: 'w1' });
  window.focus();
  contexts.setWindowRoute(window.id, '/sessions/s1');
  expect(viewing.get('w1')).toBe('s1');
  // The route still shows the session, so losing the focus alone must end the viewing.
  window.blur();
  expect(viewing.get('w1')).toBeNull();
});

test('reads old entries and drops broken ones alone', () => {
  const entry = { type: 'main', workspaceId: 'w1', bounds: at(0) };
  // The first entry has its route inside a URL and a string for `focused`: the route is recovered,
  // and the flag is dropped without costing the entry. The second has unusable bounds and the
  // third is no object, so both go, and so does the empty workspace id below.
  const windows = [
    { ...entry, url: 'file:///index.html?route=/sessions/s1', focused: 'true' },
    { ...entry, bounds: { x: '1' } },
    null,
  ];
  writeFileSync(
    join(getConfigDir(), 'window-state.json'),
    JSON.stringify({ windows, lastFocusedWorkspaceId: '' }),
  );
  expect(loadWindowState()).toEqual({ windows: [{ ...entry, route: '/sessions/s1' }] });
});
