/*
 * Changes the zoom factor that all windows share. A change is stored first, then applied to the
 * open windows, then announced as a configuration change.
 */
import { ZOOM_DEFAULT } from '@ostral/core/config/zoom';
import type { WindowsFacet } from '@ostral/host/facets/windows';
import { getSetting, setSetting } from '@ostral/shared/config/settings';
import { broadcastInvalidation } from '../ipc/broadcast';

const ZOOM_STEP = 0.1;

export type Zoom = ReturnType<typeof createZoom>;

/** One zoom factor for every window, kept in the configuration. */
export function createZoom(windows: Pick<WindowsFacet, 'getAll'>) {
  function apply(factor: number): void {
    for (const window of windows.getAll()) window.setZoomFactor(factor);
  }

  function setZoom(factor: number): void {
    // Applies what the setting returns rather than the requested factor, so the windows match the
    // stored value.
    apply(setSetting('zoomLevel', factor));
    broadcastInvalidation('config');
  }

  // Rounding to two decimals stops floating-point drift: 1.1 + 0.1 is 1.2000000000000002 and is
  // stored as 1.2.
  const step = (change: number) => setZoom(Math.round((getSetting('zoomLevel') + change) * 100) / 100);

  return {
    /** Shows a factor that is stored already. */
    apply,
    zoomIn: () => step(ZOOM_STEP),
    zoomOut: () => step(-ZOOM_STEP),
    zoomReset: () => setZoom(ZOOM_DEFAULT),
  };
}
