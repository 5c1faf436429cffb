import { trace } from '@opentelemetry/api';
import type { EventKey, EventPayload } from '@ostral/contract/channel-signatures';
import type { WindowsFacet } from '@ostral/host/facets/windows';

let windows: Pick<WindowsFacet, 'getAll'> | undefined;

/** Until this is called there are no windows, and a broadcast reaches nobody. */
export function setBroadcastWindows(source: Pick<WindowsFacet, 'getAll'>): void {
  windows = source;
}

/** Pushes to every window, the sign-in window and the overlays included. Answers how many there were. */
export function broadcast<Key extends EventKey>(key: Key, ...payload: EventPayload<Key>): number {
  const recipients = windows?.getAll() ?? [];
  for (const window of recipients) window.send(key, ...payload);
  return recipients.length;
}

/** Tells every page that the data behind a resource changed. */
export function broadcastInvalidation(resource: string): void {
  const count = broadcast('RESOURCE_INVALIDATED', resource);
  trace.getActiveSpan()?.addEvent('broadcast_invalidation', { resource, 'window.count': count });
}
