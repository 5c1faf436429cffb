/*
 * Tests the page through a bridge whose calls are stubbed, on fake timers that stand in for the
 * waits of the gesture and the spring. showPage resets the store, renders the page and hands back
 * the sprite, a wait and a press, which is one whole mouse press with no time between move and
 * release. The last two tests call the pure functions for velocity and age directly.
 */
import type { SpriteDragStart } from '@ostral/contract/floating-sprite';
import { act, fireEvent, screen } from '@testing-library/react';
import { MotionGlobalConfig } from 'motion/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { render } from '../ui/render.fixture';
import { addSample, estimateReleaseVelocity, type PointerSample } from './flick-motion';
import { FloatingSpriteApp } from './floating-sprite-app';
import { formatRelativeAge } from './relative-age';
import { useSpriteStore } from './sprite-store';

MotionGlobalConfig.skipAnimations = true;

function showPage(members: Parameters<typeof installBridge>[0]) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The store belongs to the module, so without this an open panel or a draft would pass from one
  // test to the next.
  useSpriteStore.setState(useSpriteStore.getInitialState());
  installBridge({
    setFloatingSpritePanelOpen: async () => {},
    commitFloatingSpriteFlick: async () => {},
    suggestFloatingSpriteTasks: () => Promise.reject(new Error('No model')),
    listFloatingSpriteSessionsForApp: async () => ({ sessions: [] }),
    ...members,
  });
  render(<FloatingSpriteApp />);
  const sprite = screen.getByRole('button', { name: 'Open Heartbeat quick panel' });
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  async function press(moveBy = 0) {
    fireEvent.mouseDown(sprite, { screenX: 100 });
    fireEvent.mouseMove(window, { screenX: 100 + moveBy });
    fireEvent.mouseUp(window, { screenX: 100 + moveBy });
    await wait(0);
  }
  return { sprite, wait, press };
}

const panel = () => screen.queryByRole('region', { name: 'Quick task panel' });

test('a double click flips the corner; a single one, or a refused drag, toggles the panel', async () => {
  const flip = vi.fn(async () => null);
  const { wait, press } = showPage({
    toggleFloatingSpriteCornerPreference: flip,
    startFloatingSpriteDrag: async () => null,
  });
  // This press does not move, so its click waits 250 ms for another. The second comes after 200 ms
  // and moves 1 px, below the threshold of 2, so it counts as the other half: one flip, and no
  // panel even 300 ms later.
  await press();
  await wait(200);
  await press(1);
  await wait(300);
  expect([flip.mock.calls.length, panel()]).toEqual([1, null]);

  // 20 px is enough to ask for a drag. The stub answers null, so the release counts as a click.
  await press(20);
  await wait(250);
  expect(panel()).not.toBeNull();
});

test('a drag that is granted only after the release is ended all the same', async () => {
  const grant = Promise.withResolvers<SpriteDragStart>();
  const end = vi.fn(async () => ({ bundleId: 'app', corner: 'bottom-left', targetSpriteLocalX: 0 }) as const);
  const { sprite, wait, press } = showPage({
    startFloatingSpriteDrag: () => grant.promise,
    endFloatingSpriteDrag: end,
  });
  // 2 px just reaches the threshold, and the grant is still pending when the button is released.
  await press(2);
  grant.resolve({ windowBounds: { x: 0, y: 0, width: 900, height: 600 }, bundleId: 'app', spriteY: 544 });
  // Longer than the spring's limit of 700 ms, so it has settled and given the sprite back to its
  // corner.
  await wait(800);
  expect(end).toHaveBeenCalledExactlyOnceWith({ cursorScreenX: 102, velocityXPxPerSec: 0 });
  expect([sprite.style.left, panel()]).toEqual(['', null]);
});

test('a task that cannot start says why, and keeps what was typed', async () => {
  const { wait, press } = showPage({
    startFloatingSpriteTask: async () => ({ success: false, error: 'No workspace' }),
  });
  await press();
  await wait(250);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Reply to Grace' } });
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('No workspace');
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Reply to Grace');
});

// In the first case the sample at 0 ms is over 80 ms old by the end and drops out, which leaves 40
// px in 50 ms. The second spans only 5 ms, too short to count. In the third the pointer rested, so
// a single sample is left.
test.each([
  [{ 0: 100, 50: 130, 90: 160, 100: 170 }, 800],
  [{ 0: 100, 5: 200 }, 0],
  [{ 0: 100, 20: 300, 400: 300 }, 0],
])('the pointer at %j is released at %d pixels a second', (positions, velocity) => {
  const samples = Object.entries(positions).map(([time, screenX]) => ({ timeMs: Number(time), screenX }));
  expect(estimateReleaseVelocity(samples.reduce<PointerSample[]>(addSample, []))).toBe(velocity);
});

test('ages are rounded half up', () => {
  // The start is 1 because a time of 0 counts as not set. 150 s are 2.5 minutes and give 3m; 3599
  // s are still under an hour and give 60m.
  const ages = [44, 60, 150, 3599, 5400, 129_600].map((seconds) => formatRelativeAge(1, 1 + seconds * 1000));
  expect(ages).toEqual(['just now', '1m ago', '3m ago', '60m ago', '2h ago', '2d ago']);
});
