/*
 * Checks that a zoom between or below the listed options maps to the nearest one.
 */
import { expect, test } from 'vitest';
import { nearestZoomOption } from './zoom-options';

test.each([
  [1.05, '1'],
  [2.25, '2'],
  [2.7, '2.5'],
  [0.5, '0.8'],
])('the zoom %d shows as %s', (zoom, option) => {
  expect(nearestZoomOption(zoom)).toBe(option);
});
