import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';

/** For the chats that a user goes back and forth between. An idle engine holds some 100 MB. */
export const KEPT_ENGINES = 3;
/** Shorter than this, and a chat that is being read would pay for its next message. */
const IDLE_BEFORE_END_MS = 60_000;
const SWEEP_INTERVAL_MS = 20_000;

/** Ends the engines of idle chats, but for the latest ones and those that still hold something. */
export function endIdleEngines({ sessions, log }: SessionContext, now = Date.now()): void {
  const idle = sessions.list().flatMap((session) => {
    const { agent, backgroundTasks } = session;
    const since = agent?.idleSince;
    return agent && since !== undefined && !isSessionActive(session) && backgroundTasks.length === 0
      ? { id: session.id, agent, since }
      : [];
  });
  idle.sort((a, b) => b.since - a.since);
  for (const { id, agent, since } of idle.slice(KEPT_ENGINES)) {
    if (now - since < IDLE_BEFORE_END_MS) continue;
    log.info(`Ending the idle engine of session ${id}`);
    agent.endEngine?.();
  }
}

/** Answers how to stop. */
export function watchIdleEngines(context: SessionContext): () => void {
  const timer = setInterval(() => endIdleEngines(context), SWEEP_INTERVAL_MS).unref();
  return () => clearInterval(timer);
}
