/*
 * Builds the creation options for the main window. Saved bounds, when given, are fitted to the
 * displays; otherwise a default size is cut down to the primary work area. Platform differences
 * are settled here too: macOS gets a button position, and Windows gets a background material
 * picked by build number.
 */
import { release } from 'node:os';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { WindowOptions } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { windowLog } from '@ostral/shared/logging/logger';
import { findAppIcon } from '../runtime/app-icon';
import { fitOnScreen } from './fit-on-screen';

const FIRST_WINDOWS_11_BUILD = 22000;
const FIRST_ACRYLIC_BUILD = 17763;

function getWindowsBackgroundMaterial(): WindowOptions['backgroundMaterial'] {
  // A release such as "10.0.19045" gives 19045, so acrylic. A missing third part counts as 0, and
  // an unparsable one becomes NaN, which fails both comparisons and ends without a material.
  const build = Number.parseInt(release().split('.')[2] ?? '0', 10);
  // The higher threshold has to come first, since 22631 would pass the acrylic check as well.
  if (build >= FIRST_WINDOWS_11_BUILD) {
    windowLog.info(`Windows 11 detected (build ${build}), using Mica`);
    return 'mica';
  }
  if (build >= FIRST_ACRYLIC_BUILD) {
    windowLog.info(`Windows 10 1809+ detected (build ${build}), using Acrylic`);
    return 'acrylic';
  }
  windowLog.info(`Older Windows detected (build ${build}), no transparency`);
  return undefined;
}

/** The system chooses the place. */
function newWindowSize({ displays }: Host, focusedMode: boolean): { width: number; height: number } {
  const { workArea } = displays.getPrimary();
  const size = focusedMode ? { width: 900, height: 700 } : { width: 1400, height: 900 };
  // On a 1280 by 720 work area the normal 1400 by 900 becomes 1280 by 720.
  return { width: Math.min(size.width, workArea.width), height: Math.min(size.height, workArea.height) };
}

export function mainWindowOptions(host: Host, focusedMode: boolean, bounds?: Rectangle): WindowOptions {
  const { app, displays } = host;
  return {
    page: { name: 'index', query: focusedMode ? { focused: 'true' } : undefined },
    ...(bounds ? fitOnScreen(bounds, displays) : newWindowSize(host, focusedMode)),
    minWidth: 800,
    minHeight: 600,
    iconPath: findAppIcon(app),
    trafficLightPosition: app.platform === 'darwin' ? { x: 18, y: 18 } : undefined,
    backgroundMaterial: app.platform === 'win32' ? getWindowsBackgroundMaterial() : undefined,
  };
}
