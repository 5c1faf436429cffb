export const ZOOM_MIN = 0.5;
export const ZOOM_MAX = 3;
export const ZOOM_DEFAULT = 1;

export function clampZoomLevel(factor: unknown): number {
  if (typeof factor !== 'number' || !Number.isFinite(factor)) return ZOOM_DEFAULT;
  return Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, factor));
}
