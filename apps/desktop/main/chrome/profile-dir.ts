import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '@ostral/shared/config/config-dir';

/** The managed browser's profile folder, created when it is missing. */
export function getOstralChromeProfileDir(): string {
  const folder = join(getConfigDir(), 'chrome-profile');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}
