import type { SessionTerminalOutcome } from '../../sessions/session-events';
import type { HeartbeatDeps } from '../service-context';

const HEARTBEAT_TERMINAL_OUTCOME_ORPHAN_CHECK_MS = 5 * 60_000;

/** Follows an attempt's session until `stop`. Start it before sending, or a quick outcome is lost. */
export function watchSession({ sessionManager }: HeartbeatDeps, sessionId: string) {
  const { promise, resolve, reject } = Promise.withResolvers<SessionTerminalOutcome>();
  const sideEffects = new Set<string>();

  /** A session that works is waited for without limit. One that waits for the user would hold up every later run. */
  async function checkForOrphan(): Promise<void> {
    const session = await sessionManager.getSession(sessionId);
    if (!session || session.runtime.sessionState === 'idle')
      throw new Error(`Heartbeat session ${sessionId} finished without a terminal outcome`);
    if (session.pendingUserActionRequests.length > 0)
      throw new Error(`Heartbeat session ${sessionId} is waiting for the user`);
  }

  const timer = setInterval(
    () => void checkForOrphan().catch(reject),
    HEARTBEAT_TERMINAL_OUTCOME_ORPHAN_CHECK_MS,
  ).unref();
  const stopOutcomes = sessionManager.events.addSessionTerminalOutcomeListener((outcome) => {
    if (outcome.sessionId === sessionId) resolve(outcome);
  });
  const stopActivity = sessionManager.events.addSessionActivityListener((activity) => {
    if (activity.sessionId === sessionId && activity.kind !== 'user_replied') sideEffects.add(activity.kind);
  });

  return {
    outcome: promise,
    sideEffects,
    fail: reject,
    stop(): void {
      clearInterval(timer);
      stopOutcomes();
      stopActivity();
    },
  };
}
