/*
 * Checks the inline scale of a diagram and the anchoring of wheel zoom by calling the plain
 * functions, with nothing rendered.
 */
import { expect, test } from 'vitest';
import { inlineDiagramScale } from './diagram-size';
import { DEFAULT_VIEW, zoomReducer } from './zoom-reducer';

test.each([
  [1000, 400, 0.6],
  [2000, 300, 280 / 300],
  [700, 1000, 600 / 700],
  [1200, 1000, 1],
  [500, 200, 1],
  [200, 400, undefined],
])('a %i by %i diagram in 600 px has the scale %s', (width, height, scale) => {
  expect(inlineDiagramScale({ width, height }, 600)).toBe(scale);
});

test('the wheel keeps the point under the pointer still, up to the largest scale', () => {
  const wheel = {
    type: 'wheel-zoom',
    anchor: { x: 100, y: -40 },
    deltaY: -100,
    isTrackpadPinch: true,
  } as const;
  // Each pinch is capped at 50 and multiplies the scale by exp(0.5), so the third would pass 4 and
  // meets the limit.
  const { scale, translate } = Array.from({ length: 9 }, () => wheel).reduce(zoomReducer, DEFAULT_VIEW);
  expect(scale).toBe(4);
  expect(translate.x + 100 * scale).toBeCloseTo(100);
  expect(translate.y - 40 * scale).toBeCloseTo(-40);
});
