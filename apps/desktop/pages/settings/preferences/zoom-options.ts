import { ZOOM_DEFAULT } from '@ostral/core/config/zoom';

const FACTORS = [0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

export const zoomOptions = FACTORS.map((factor) => ({
  value: String(factor),
  label: `${Math.round(factor * 100)}%`,
}));

/** The keys zoom in steps that the list does not have. A tie goes to 100%, or else to the smaller option. */
export function nearestZoomOption(zoom: number): string {
  const closer = (best: number, factor: number) =>
    Math.abs(factor - zoom) < Math.abs(best - zoom) ? factor : best;
  return String(FACTORS.reduce(closer, ZOOM_DEFAULT));
}
