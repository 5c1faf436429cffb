import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** For the chats that a user goes back and forth between. An idle engine holds some 100 MB. */
export const KEPT_ENGINES = 3;
/** Shorter than this, and a chat that is being read would pay for its next message. */
const IDLE_BEFORE_END_MS = 60_000;
const SWEEP_INTERVAL_MS = 20_000;

/** Windows lets nobody rename, move or delete a folder in which a process works. */
function locksFolderOfUser(session: SessionInstance): boolean {
  const { sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  const ownFolder = getSessionPath(session.workspace.rootPath, session.id);
  return process.platform === 'win32' && sdkCwd !== undefined && sdkCwd !== ownFolder;
}

/** Ends the engines of idle chats that hold nothing, but for the latest ones that are in nobody's way. */
export function endIdleEngines({ sessions, log }: SessionContext, now = Date.now()): void {
  const idle = sessions.list().flatMap((session) => {
    const { agent, backgroundTasks } = session;
    const since = agent?.idleSince;
    return agent && since !== undefined && !isSessionActive(session) && backgroundTasks.length === 0
      ? { session, agent, since }
      : [];
  });
  idle.sort((a, b) => b.since - a.since);
  const inTheWay = idle.filter(({ session }) => locksFolderOfUser(session));
  const others = idle.filter((candidate) => !inTheWay.includes(candidate));
  for (const { session, agent, since } of [...inTheWay, ...others.slice(KEPT_ENGINES)]) {
    if (now - since < IDLE_BEFORE_END_MS) continue;
    log.info(`Ending the idle engine of session ${session.id}`);
    agent.endEngine?.();
  }
}

/** Answers how to stop. */
export function watchIdleEngines(context: SessionContext): () => void {
  const timer = setInterval(() => endIdleEngines(context), SWEEP_INTERVAL_MS).unref();
  return () => clearInterval(timer);
}
