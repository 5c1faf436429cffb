import { SETTINGS } from '@ostral/core/config/settings';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { getConfigDefaultsFilePath } from './config-dir';

const syncedFiles = new Set<string>();

/** Lists the defaults beside "config.json", for whoever edits that by hand. Once per process. */
export function syncConfigDefaults(): void {
  const target = getConfigDefaultsFilePath();
  if (syncedFiles.has(target)) return;
  syncedFiles.add(target);
  const defaults = Object.fromEntries(Object.entries(SETTINGS).map(([key, row]) => [key, row.default]));
  atomicWriteJsonSync(target, {
    version: '1.0',
    description: 'Default configuration values for Ostral',
    defaults,
  });
}
