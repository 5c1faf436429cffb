/*
 * Finds the cache folder of the platform and removes the pending download of the update client
 * from it.
 */
import { rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { AppFacet } from '@ostral/host/facets/app';
import { mainLog } from '@ostral/shared/logging/logger';

function cacheRoot(platform: NodeJS.Platform): string {
  if (platform === 'darwin') return join(homedir(), 'Library', 'Caches');
  // An empty variable counts as unset here, hence || and not ??.
  if (platform === 'win32') return process.env.LOCALAPPDATA || join(homedir(), 'AppData', 'Local');
  return process.env.XDG_CACHE_HOME || join(homedir(), '.cache');
}

/** Deletes the folder in which the update client keeps its download. A failure is only logged. */
export function deleteUpdateCache(app: Pick<AppFacet, 'platform' | 'getName'>): void {
  try {
    // On Linux the name Ostral gives ~/.cache/ostral-updater/pending by default. With force a
    // missing folder is no error.
    rmSync(join(cacheRoot(app.platform), `${app.getName().toLowerCase()}-updater`, 'pending'), {
      recursive: true,
      force: true,
    });
  } catch (error) {
    mainLog.warn('[auto-update] Failed to delete the download cache:', error);
  }
}
