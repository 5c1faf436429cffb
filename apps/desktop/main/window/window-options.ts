import { release } from 'node:os';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { WindowOptions } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { windowLog } from '@ostral/shared/logging/logger';
import { findAppIcon } from '../runtime/app-icon';

const FIRST_WINDOWS_11_BUILD = 22000;
const FIRST_ACRYLIC_BUILD = 17763;

function getWindowsBackgroundMaterial(): WindowOptions['backgroundMaterial'] {
  const build = Number.parseInt(release().split('.')[2] ?? '0', 10);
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

function overlap(a: Rectangle, b: Rectangle): boolean {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

export function mainWindowOptions(
  { app, displays }: Host,
  focusedMode: boolean,
  bounds?: Rectangle,
): WindowOptions {
  const { width, height } =
    bounds ?? (focusedMode ? { width: 900, height: 700 } : { width: 1400, height: 900 });
  // The display that a saved window stood on may have been unplugged since.
  const isOnScreen = bounds && displays.getAll().some((display) => overlap(display.bounds, bounds));
  return {
    page: { name: 'index', query: focusedMode ? { focused: 'true' } : undefined },
    width,
    height,
    ...(isOnScreen && { x: bounds.x, y: bounds.y }),
    minWidth: 800,
    minHeight: 600,
    iconPath: findAppIcon(app),
    trafficLightPosition: app.platform === 'darwin' ? { x: 18, y: 18 } : undefined,
    backgroundMaterial: app.platform === 'win32' ? getWindowsBackgroundMaterial() : undefined,
  };
}
