import { isHeartbeatSession } from '../heartbeat/heartbeat-session';
import type { SessionFields } from './session-fields';

/** What started the session, if that was an automation or the heartbeat and the user has not joined in. */
export function starterOf(
  session: Pick<SessionFields, 'label' | 'hidden' | 'triggeredBy'>,
): string | undefined {
  return isHeartbeatSession(session) ? 'heartbeat' : session.triggeredBy?.automationId;
}
