import type { HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import type { HeartbeatServiceContext } from '../service-context';

/** After a write of this machine. The pages are told last, so that the service already works from what they read. */
export function adoptWrite(
  { settings, broadcastInvalidation }: HeartbeatServiceContext,
  stored: HeartbeatSettings,
  previous = settings.current,
): void {
  settings.offer(stored);
  settings.transitions.notify(previous, stored);
  broadcastInvalidation('heartbeatSettings');
}
