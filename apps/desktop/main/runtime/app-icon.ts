import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { windowLog } from '@ostral/shared/logging/logger';
import type { RunningBuild } from './runtime-paths';

const PLATFORM_FORMATS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'icns', win32: 'ico' };

/** The application's icon in the given format (by default the platform's own), else as PNG. */
export function findAppIcon(
  build: RunningBuild,
  format = PLATFORM_FORMATS[build.platform] ?? 'png',
): string | undefined {
  const base = join(build.paths.resources, build.isPackaged ? 'icon' : 'icon-dev');
  const path = [`${base}.${format}`, `${base}.png`].find((candidate) => existsSync(candidate));
  if (!path) windowLog.warn('App icon not found at:', `${base}.${format}`);
  return path;
}
