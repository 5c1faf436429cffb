import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { SessionInstance } from './session-instance';

export function sessionKind({ label }: Pick<SessionInstance, 'label'>): 'heartbeat' | 'user' {
  return label === HEARTBEAT_SESSION_LABEL ? 'heartbeat' : 'user';
}
