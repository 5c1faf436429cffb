import type { Rectangle } from '@ostral/contract/rectangle';
import type { Display } from './facets/displays';

/** The display that holds most of the rectangle; the first one when none holds any of it. */
export function displayMatching(displays: Display[], rectangle: Rectangle): Display | undefined {
  return displays.toSorted((a, b) => overlap(b.bounds, rectangle) - overlap(a.bounds, rectangle))[0];
}

function overlap(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return Math.max(0, width) * Math.max(0, height);
}
