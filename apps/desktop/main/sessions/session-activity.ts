import type { SessionInstance } from './session-instance';

/** The engine reports further states beside "running", so anything but "idle" counts. */
export function isSessionActive(session: Pick<SessionInstance, 'sessionState'>): boolean {
  return session.sessionState !== 'idle';
}
