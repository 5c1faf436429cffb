/*
 * Checks where the sprite and its panel land for windows with room beside them, maximised, full
 * screen, across an edge or too small for the panel. Each row gives the app window, the work area,
 * the expected side, the sprite's top left corner and the panel's rectangle, and one body runs
 * them all.
 */
import { expect, test } from 'vitest';
import { computePlacement } from './placement';

const rect = ([x = 0, y = 0, width = 0, height = 0]: readonly number[]) => ({ x, y, width, height });
const SCREEN = [0, 25, 1440, 875];
const NARROW = [300, 25, 700, 875];
const FULL = [0, 0, 1440, 900];

test.each([
  ['room on the right', [100, 100, 800, 600], SCREEN, 'tr-out', [912, 100], [912, 168, 340, 532]],
  ['room on the left only', [1000, 100, 400, 600], SCREEN, 'tl-out', [932, 100], [648, 168, 340, 532]],
  ['reaching below the screen', [800, 500, 600, 600], SCREEN, 'tl-out', [732, 500], [448, 568, 340, 332]],
  ['maximised', SCREEN, SCREEN, 'br-in', [1372, 832], [1088, 280, 340, 540]],
  ['maximised, left corner', SCREEN, SCREEN, 'bl-in', [12, 832], [12, 280, 340, 540]],
  ['full screen', FULL, FULL, 'br-in', [1364, 824], [1080, 272, 340, 540]],
  ['crossing an edge', [-50, 100, 800, 600], SCREEN, 'br-in', [682, 632], [398, 80, 340, 540]],
  ['narrower than the panel', [500, 100, 330, 700], NARROW, 'bl-in', [512, 732], [474, 180, 340, 540]],
  ['low', [400, 40, 330, 240], NARROW, 'br-in', [662, 212], [378, 41, 340, 159]],
  ['larger than the screen', [-100, -100, 2000, 1200], SCREEN, 'br-in', [1384, 844], [1100, 292, 340, 540]],
] as const)('a window %s', (_name, app, workArea, side, [x, y], panel) => {
  // Compared by identity, so only the row that passes the `FULL` array itself gets the full-screen
  // inset of 20: its sprite is at 1440 - 56 - 20 = 1364.
  const window = { appRect: rect(app), isFullScreen: app === FULL };
  // The rows placed outside the window never get as far as the corner, so either value would do
  // for them.
  const corner = side === 'bl-in' ? 'bottom-left' : 'bottom-right';
  expect(computePlacement(window, rect(workArea), corner)).toMatchObject({
    side,
    sprite: { x, y },
    panel: rect(panel),
  });
});
