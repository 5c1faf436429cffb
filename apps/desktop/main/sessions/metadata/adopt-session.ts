import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { saveBasics } from './session-changes';

/**
 * A chat that the application began becomes the user's with their first own message or answer, or when they name or label
 * it: it is listed like any other, no clean-up deletes it, and its agent may use all apps.
 */
export function adoptSession(
  context: SessionContext,
  session: SessionInstance,
  { unattended }: SendMessageOptions = {},
): void {
  const isHeartbeat = isHeartbeatSession(session);
  if (unattended || !(isHeartbeat || session.triggeredBy || session.sourceOverrides)) return;
  if (session.triggeredBy) session.runResult = session.description;
  session.hidden = false;
  session.triggeredBy = undefined;
  session.sourceOverrides = undefined;
  if (isHeartbeat) session.label = undefined;
  saveBasics(context, session, {
    hidden: false,
    triggeredBy: null,
    sourceOverrides: null,
    label: session.label ?? null,
  });
}
