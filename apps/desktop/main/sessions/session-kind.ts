/*
 * Sorts a session as heartbeat or user from its label and hidden flag alone.
 */
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import type { SessionInstance } from './session-instance';

export function sessionKind(session: Pick<SessionInstance, 'label' | 'hidden'>): 'heartbeat' | 'user' {
  return isHeartbeatSession(session) ? 'heartbeat' : 'user';
}
