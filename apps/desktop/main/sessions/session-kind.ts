import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import type { SessionInstance } from './session-instance';

export function sessionKind(session: Pick<SessionInstance, 'label' | 'hidden'>): 'heartbeat' | 'user' {
  return isHeartbeatSession(session) ? 'heartbeat' : 'user';
}

/** What started the session, if that was an automation or the heartbeat and the user has not joined in. */
export function starterOf(session: SessionInstance): string | undefined {
  return isHeartbeatSession(session) ? 'heartbeat' : session.triggeredBy?.automationId;
}
