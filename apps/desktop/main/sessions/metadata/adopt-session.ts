import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { saveBasics } from './session-changes';

/**
 * A chat that an automation or the heartbeat began becomes the user's with their first own message or answer, or when
 * they name or label it: it is listed like any other, and no clean-up deletes it.
 */
export function adoptSession(
  context: SessionContext,
  session: SessionInstance,
  { unattended }: SendMessageOptions = {},
): void {
  const isHeartbeat = isHeartbeatSession(session);
  if (unattended || !(isHeartbeat || session.triggeredBy)) return;
  session.hidden = false;
  session.triggeredBy = undefined;
  if (isHeartbeat) session.label = undefined;
  saveBasics(context, session, { hidden: false, triggeredBy: null, label: session.label ?? null });
}
