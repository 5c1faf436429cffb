/*
 * Runs the real coordinator and sprite window against a memory host and a scripted foreground, on
 * a fake clock. Settings stay fixed and the heartbeat and window manager listeners are stubs, so
 * the sprite reacts only to what a test does: changing the active window, the cursor or the
 * permission, or calling the sprite itself. Each test starts from a sprite that has settled beside
 * its first window, then advances time by exact steps to check both sides of a delay.
 */
import { EventEmitter } from 'node:events';
import type { HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import type { ActiveWindow } from '@ostral/host/facets/window-reader';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { ScriptedForeground } from '@ostral/testkit/scripted-foreground';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startFloatingSpriteCoordinator } from './floating-sprite-coordinator';
import { FloatingSpriteWindowImpl } from './window/floating-sprite-window';

const MAXIMISED = { x: 0, y: 25, width: 1920, height: 985 };
const SETTINGS: HeartbeatSettings = {
  global: { followAcrossApps: true },
  workspaceIds: [],
  workspaceOverrides: {},
  introSeen: true,
  defaults: { cron: '', prompt: '', maxSessions: 1, spriteId: 'cat_1', spriteName: 'Cat' },
};

/**
 * `change` replaces whole fields, so a test that alters the bounds must give all four numbers.
 */
function windowOf(bundleId: string, change: Partial<ActiveWindow> = {}): ActiveWindow {
  const owner = { bundleId, name: bundleId, processId: 1, path: '' };
  return { id: 1, owner, bounds: { x: 100, y: 100, width: 800, height: 600 }, ...change };
}

async function follow(first: ActiveWindow) {
  // Must come before the sprite and coordinator are built, so that their timers run on the fake
  // clock. The cleanup stops them before the real clock returns for the same reason.
  vi.useFakeTimers();
  const host = createMemoryHost();
  const foreground = new ScriptedForeground();
  const facets = foreground.facets(host.windows.createOverlay);
  const sprite = new FloatingSpriteWindowImpl({ ...host, ...facets });
  const stop = startFloatingSpriteCoordinator({
    host: facets,
    floatingSprite: sprite,
    heartbeatService: { getCachedSettings: () => SETTINGS, registerCachedSettingsListener: () => () => {} },
    windowManager: { on: () => () => {} },
    authChanges: new EventEmitter(),
  });
  onTestFinished(() => {
    stop();
    vi.useRealTimers();
  });
  const wait = vi.advanceTimersByTimeAsync;
  /** Lasts one poll, unless told otherwise. */
  const focus = (window: ActiveWindow | null, ms = 100) => {
    foreground.activeWindow = window;
    return wait(ms);
  };
  await focus(first, 600);
  // `shown` looks the window up anew at each call, because the sprite's window can be removed and
  // created again during a test.
  return { sprite, foreground, focus, wait, shown: () => host.windows.getAll()[0] };
}

test('follows a moving window at once, closing the panel, and stays put for its menus', async () => {
  const { sprite, focus, shown } = await follow(windowOf('editor'));
  // The window spans x 100 to 900, and the sprite stands 12 to the right of it, at 912.
  expect(shown()).toMatchObject({ visible: true, focused: false, opacity: 1, bounds: { x: 912, y: 100 } });
  // The coordinator pushes the config before it hears of the permission, so this also checks that
  // an early config reaches the page, and only once.
  expect(shown()?.received('FLOATING_SPRITE_CONFIG')).toEqual([{ spriteId: 'cat_1', hasUnread: false }]);

  sprite.setPanelOpen(true);
  // A new title, a second window 399 wide and another application's window 300 wide all leave the
  // sprite and its open panel alone.
  await focus(windowOf('editor', { title: 'Renamed' }));
  await focus(windowOf('editor', { id: 2, bounds: { x: 0, y: 0, width: 399, height: 600 } }));
  await focus(windowOf('other', { bounds: { x: 0, y: 0, width: 300, height: 900 } }));
  expect(sprite.getState()).toMatchObject({ open: true, visible: true });

  // The window moves 50 to the right and the sprite with it, from 912 to 962, without being hidden
  // in between.
  await focus(windowOf('editor', { bounds: { x: 150, y: 100, width: 800, height: 600 } }));
  expect(shown()).toMatchObject({ visible: true, opacity: 1, bounds: { x: 962 } });
  expect(sprite.getState().layout?.panelOpen).toBe(false);
});

test.each([
  ['another application', windowOf('mail'), true],
  ['another site', windowOf('editor', { url: 'https://example.com' }), true],
  ['another window', windowOf('editor', { id: 2 }), true],
  ['another side', windowOf('editor', { bounds: MAXIMISED }), true],
  ['the application itself', windowOf('app.ostral.desktop'), false],
  ['the screenshot tool', windowOf('com.apple.screencaptureui'), false],
  ['no window', null, false],
])('hides at once for %s', async (_name, next, returns) => {
  const { focus, wait, shown } = await follow(windowOf('editor'));
  await focus(next);
  // With the 100 ms of `focus`, this is 250 ms after the switch, and the sprite is still hidden.
  // At 270 ms it is back in the cases that return. Comparing with `false` also shows that the
  // window is hidden but still exists, as a removed one would give undefined.
  await wait(150);
  expect(shown()?.visible).toBe(false);
  await wait(20);
  expect(shown()?.visible).toBe(returns);
});

test('Mission Control and a withdrawn permission take the window away', async () => {
  const { foreground, focus, wait, shown } = await follow(windowOf('editor'));
  foreground.emit('activated', { bundleId: 'com.apple.dock', processId: 2 });
  // No time passes after the event, so the removal has to happen in the handler itself and not at
  // the next poll.
  expect(shown()).toBeUndefined();
  await focus(windowOf('com.apple.dock'));
  await focus(windowOf('editor'));
  // The editor has been back for 500 ms here, and the sprite returns by 520 ms, later than after
  // an ordinary switch.
  await wait(400);
  expect(shown()).toBeUndefined();
  await wait(20);
  expect(shown()?.visible).toBe(true);

  foreground.trusted = false;
  await wait(1000);
  expect(shown()).toBeUndefined();
  foreground.trusted = true;
  await wait(1200);
  expect(shown()?.visible).toBe(true);
});

test('takes clicks only over the sprite and the items of an open panel', async () => {
  const { sprite, foreground, wait, shown } = await follow(windowOf('editor'));
  const takesClickAt = async (x: number, y: number) => {
    // Offsets count from the top left corner of the sprite's window, which is at 912, 100.
    foreground.cursor = { x: 912 + x, y: 100 + y };
    await wait(16);
    return shown()?.clickThrough === false;
  };
  sprite.setInteractiveRects([{ x: 0, y: 68, width: 340, height: 40 }]);
  // The sprite is 56 wide, so x 55 is its last column and 56 is outside. The point at y 70 lies
  // within the item's rectangle, but the panel is closed, so the click passes through.
  expect([await takesClickAt(55, 0), await takesClickAt(56, 0), await takesClickAt(9, 70)]).toEqual([
    true,
    false,
    false,
  ]);
  sprite.setPanelOpen(true);
  // The item covers y 68 to 108, so 70 hits it and 110 does not.
  expect([await takesClickAt(9, 70), await takesClickAt(9, 110)]).toEqual([true, false]);
});

test('a flick goes where it was heading, also when the page never commits it', async () => {
  const { sprite, focus, wait, shown } = await follow(windowOf('editor'));
  // Beside a window there is nothing to drag along, so no drag starts until the window is
  // maximised.
  expect(sprite.startDrag()).toBeNull();

  await focus(windowOf('editor', { bounds: MAXIMISED }), 600);
  // The area is inset by 12 on the left, right and bottom: 1920 - 24 = 1896 and 985 - 12 = 973.
  expect(sprite.startDrag()).toMatchObject({
    windowBounds: { x: 12, width: 1896, height: 973 },
    spriteY: 917,
  });
  await wait(50);
  expect(shown()?.clickThrough).toBe(false);
  // The cursor at 1000 is right of the middle, 960, yet the leftward speed decides for the left
  // corner.
  expect(sprite.endDrag({ cursorScreenX: 1000, velocityXPxPerSec: -1000 })).toEqual({
    bundleId: 'editor',
    corner: 'bottom-left',
    targetSpriteLocalX: 0,
  });
  await wait(1000);
  // The inset area ends at 25 + 973 = 998, and 998 - 608 = 390 puts the window's lower edge there.
  // The drag is over by then, so ending it again gives null.
  expect(shown()?.bounds).toEqual({ x: 12, y: 390, width: 340, height: 608 });
  expect(sprite.endDrag({ cursorScreenX: 0, velocityXPxPerSec: 0 })).toBeNull();
});
