import type { Rectangle } from '@ostral/contract/rectangle';
import type { Display } from '@ostral/host/facets/displays';
import type { ActivatedApplication } from '@ostral/host/facets/floating-windows';
import type { ActiveWindow } from '@ostral/host/facets/window-reader';
import { isSameRectangle } from './focused-app';

/** The Dock also hosts Mission Control, App Exposé and Launchpad. */
export const MACOS_DOCK_BUNDLE_ID = 'com.apple.dock';
/** The `appId` of the packaged application. */
const OWN_BUNDLE_ID = 'app.ostral.desktop';

const MIN_TRACKABLE_WINDOW_W = 320;
const MIN_TRACKABLE_WINDOW_H = 240;
const TRANSIENT_SUB_WINDOW_AREA_RATIO = 0.5;

const IGNORED_EXTERNAL_APP_BUNDLE_IDS = new Set([
  'com.apple.screencaptureui',
  'com.apple.screenshot',
  'com.apple.notificationcenterui',
  'com.apple.controlcenter',
  'com.apple.systemuiserver',
  'com.apple.Spotlight',
  'com.apple.screenshot.launcher',
]);
const IGNORED_EXTERNAL_APP_NAME_PREFIXES = ['screenshot', 'screen shot', 'capture', 'screen capture'];

export function isOwnApplication({ bundleId, processId }: ActivatedApplication): boolean {
  return processId === process.pid || bundleId === OWN_BUNDLE_ID;
}

export function shouldTrackFocusedExternalApp({ bundleId, name, path }: ActiveWindow['owner']): boolean {
  return !(
    IGNORED_EXTERNAL_APP_BUNDLE_IDS.has(bundleId) ||
    IGNORED_EXTERNAL_APP_NAME_PREFIXES.some((prefix) => name.trim().toLowerCase().startsWith(prefix)) ||
    path.toLowerCase().includes('screencaptureui.app')
  );
}

const areaOf = ({ bounds }: ActiveWindow) => bounds.width * bounds.height;

/** Menus, tooltips and sheets are reported as windows too; the sprite stays with the window behind them. */
export function isLikelyTransientSubWindow(
  current: ActiveWindow,
  previous: ActiveWindow | undefined,
): boolean {
  if (current.bounds.width < MIN_TRACKABLE_WINDOW_W || current.bounds.height < MIN_TRACKABLE_WINDOW_H)
    return true;
  if (previous?.owner.bundleId !== current.owner.bundleId || previous.id === current.id) return false;
  return areaOf(current) < areaOf(previous) * TRANSIENT_SUB_WINDOW_AREA_RATIO;
}

/** Only on the primary display does a missing menu bar tell full screen from merely maximised. */
export function computeIsFullScreen(appRect: Rectangle, { bounds, workArea }: Display, isPrimary: boolean) {
  return isPrimary && isSameRectangle(appRect, bounds) && workArea.y === bounds.y;
}
