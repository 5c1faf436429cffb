/*
 * Has two sessions start the managed browser together, opens a page through each one's lease, and
 * gives both leases up again. The ids carry the current time, so that separate runs do not share
 * sessions.
 */
import { randomInt } from 'node:crypto';
import type { ChromeMcpBroker } from '../chrome/chrome-mcp-broker';
import { runChromeMcpSmoke } from './chrome-mcp-smoke';

export type SmokeChromeBroker = Pick<
  ChromeMcpBroker,
  'acquireSessionChrome' | 'ensureSessionChromeReady' | 'invalidateSessionChrome'
>;

/** Two sessions that want the managed browser at the same moment must both get a page. */
export async function exerciseChromeBootstrapForTest(
  broker: SmokeChromeBroker,
): Promise<{ sessionIds: string[] }> {
  const now = Date.now();
  // Gives six base-36 characters: 35 becomes `00000z`.
  const suffix = randomInt(36 ** 6)
    .toString(36)
    .padStart(6, '0');
  const sessionIds = [`chrome-broker-test-a-${now}`, `chrome-broker-test-b-${now}-${suffix}`];
  try {
    const descriptors = sessionIds.map((id) => broker.acquireSessionChrome(id));
    // Both leases are held before either start is awaited, so the two starts overlap.
    await Promise.all(sessionIds.map((id) => broker.ensureSessionChromeReady(id)));
    await Promise.all(descriptors.map((descriptor) => runChromeMcpSmoke(descriptor)));
    return { sessionIds };
  } finally {
    // Runs after a failure too, over the ids rather than the descriptors, which may not exist by
    // then.
    await Promise.all(sessionIds.map((id) => broker.invalidateSessionChrome(id)));
  }
}
