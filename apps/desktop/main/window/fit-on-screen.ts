import type { Rectangle } from '@ostral/contract/rectangle';
import type { DisplaysFacet } from '@ostral/host/facets/displays';

/** A maximized window reaches a little beyond its display on Windows, and so does one under a drawn title bar. */
const TOLERANCE = 24;

/** Also for a window that lies across two displays. */
function isWhollyVisible({ x, y, width, height }: Rectangle, displays: Rectangle[]): boolean {
  const isOnDisplay = (column: number, row: number) =>
    displays.some(
      (display) =>
        column >= display.x &&
        column < display.x + display.width &&
        row >= display.y &&
        row < display.y + display.height,
    );
  return [x + TOLERANCE, x + width - TOLERANCE].every((column) =>
    [y + TOLERANCE, y + height - TOLERANCE].every((row) => isOnDisplay(column, row)),
  );
}

function clamp(start: number, length: number, areaStart: number, areaLength: number): number {
  return Math.max(areaStart, Math.min(start, areaStart + areaLength - length));
}

/** A saved window's place, unless its display has gone or shrunk since, where the composer could lie out of reach. */
export function fitOnScreen(saved: Rectangle, displays: DisplaysFacet): Rectangle {
  const bounds = displays.getAll().map((display) => display.bounds);
  if (isWhollyVisible(saved, bounds)) return saved;
  const { workArea } = displays.getMatching(saved);
  const width = Math.min(saved.width, workArea.width);
  const height = Math.min(saved.height, workArea.height);
  return {
    x: clamp(saved.x, width, workArea.x, workArea.width),
    y: clamp(saved.y, height, workArea.y, workArea.height),
    width,
    height,
  };
}
