/**
 * Bounds and default of the zoom, as factors rather than percentages.
 */
export const ZOOM_MIN = 0.5;
export const ZOOM_MAX = 3;
export const ZOOM_DEFAULT = 1;
