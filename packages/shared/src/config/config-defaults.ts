import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ConfigDefaults } from '@ostral/core/config/config-defaults';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { getConfigDefaultsFilePath } from './config-dir';

const syncedFiles = new Set<string>();

function getBundledDefaultsPath(): string | undefined {
  const resources = getBundledAssetsDir('.');
  return resources && join(resources, 'config-defaults.json');
}

/** Replaces the folder's defaults file with the application's own, once per process. */
export function syncConfigDefaults(): void {
  const target = getConfigDefaultsFilePath();
  if (syncedFiles.has(target)) return;
  syncedFiles.add(target);

  const source = getBundledDefaultsPath();
  if (!source) {
    debug('[config] No bundled assets dir found - config-defaults will not be synced');
  } else if (!existsSync(source)) {
    debug(`[config] Bundled config-defaults.json not found at: ${source}`);
  } else {
    atomicWriteFileSync(target, readFileSync(source));
    debug('[config] Synced config-defaults.json from bundled assets');
  }
}

/** The folder's copy arrives only with the first write, so until then the application's own is read. */
export function loadConfigDefaults(): ConfigDefaults {
  const copy = getConfigDefaultsFilePath();
  const file = existsSync(copy) ? copy : getBundledDefaultsPath();
  if (!file || !existsSync(file)) {
    throw new Error(
      `config-defaults.json not found at ${copy}. Ensure ensureConfigDir() was called at startup.`,
    );
  }
  return readJsonFileSync(file) as ConfigDefaults;
}
