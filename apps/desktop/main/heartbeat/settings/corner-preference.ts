/*
 * Saves the corner chosen for one bundle id in the backend's heartbeat settings. The write starts
 * from the cached record and, after a 409, is tried once more on a freshly read one. Accepted
 * records go back to the store through `offer`, so that later writes start from a newer
 * `updatedAt`.
 */
import type { HeartbeatSettings, SpriteCorner } from '@ostral/core/heartbeat/heartbeat-settings';
import { mainLog } from '@ostral/shared/logging/logger';
import type { HeartbeatServiceContext } from '../service-context';
import { getHeartbeatSettings, isConflict, putHeartbeatSettings } from './settings-api';

const LOG_PREFIX = 'HeartbeatService.persistCornerPreference:';

/** Never rejects: the sprite has moved already, and at worst the choice is not remembered. */
export async function persistCornerPreference(
  { backendFetch, settings }: HeartbeatServiceContext,
  bundleId: string,
  corner: SpriteCorner,
): Promise<void> {
  if (!settings.current) {
    mainLog.warn(`${LOG_PREFIX} no cached settings yet — skipping persist`);
    return;
  }
  // The PUT carries the whole record, so the other settings and the other bundles' corners have to
  // be spread in from the base, together with its `updatedAt`.
  const write = (base: HeartbeatSettings) =>
    putHeartbeatSettings(backendFetch, {
      ...base,
      global: { ...base.global, cornerPreferences: { ...base.global.cornerPreferences, [bundleId]: corner } },
    });
  try {
    let reply = await write(settings.current);
    if (isConflict(reply)) {
      const fresh = await getHeartbeatSettings(backendFetch);
      if (fresh.kind !== 'ok') return;
      settings.offer(fresh.settings);
      reply = await write(fresh.settings);
    }
    if (reply.kind === 'ok') settings.offer(reply.settings);
    else if (!isConflict(reply)) mainLog.warn(`${LOG_PREFIX} PUT failed`, { bundleId, corner });
  } catch (error) {
    mainLog.warn(`${LOG_PREFIX} unexpected error`, error);
  }
}
