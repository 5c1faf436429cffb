import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import { abandonTurn } from '../turn/abandon-turn';
import { adoptSession } from './adopt-session';
import { flushFlags, getAutomationSessionMutationTargets, trackSessionEvent } from './session-changes';

async function setFlag(context: SessionContext, sessionId: string, isFlagged: boolean): Promise<void> {
  for (const session of getAutomationSessionMutationTargets(context, sessionId)) {
    if (session.isFlagged === isFlagged) continue;
    session.isFlagged = isFlagged;
    await flushFlags(context, session, { isFlagged });
  }
}

export function flagSession(context: SessionContext, sessionId: string): Promise<void> {
  return setFlag(context, sessionId, true);
}

export function unflagSession(context: SessionContext, sessionId: string): Promise<void> {
  return setFlag(context, sessionId, false);
}

/**
 * Also stops a running turn, silently. What nobody has read stays so: once it is taken out again, the clean-up spares it only
 * for that.
 */
export async function archiveSession(context: SessionContext, sessionId: string): Promise<void> {
  const addressed = context.sessions.resolve(sessionId);
  // The archive lists no run of the heartbeat, and later ones push it out.
  if (addressed && isHeartbeatSession(addressed)) adoptSession(context, addressed);
  const archived = { isArchived: true, archivedAt: Date.now() };
  let archivedAny = false;
  for (const session of getAutomationSessionMutationTargets(context, sessionId)) {
    if (session.isArchived) continue;
    // First, or an urgent message that waits for the running turn would begin its own once that has stopped.
    Object.assign(session, archived);
    if (isSessionActive(session)) await abandonTurn(context, session);
    // The user may have taken it out again meanwhile.
    if (!session.isArchived) continue;
    await flushFlags(context, session, archived);
    archivedAny = true;
  }
  if (addressed && archivedAny) trackSessionEvent(context, addressed, 'desktop_session_archived');
}

/** Of the runs of an automation, those come out that went in together. The clean-up would take the others, which stay there. */
export async function unarchiveSession(context: SessionContext, sessionId: string): Promise<void> {
  const archivedAt = context.sessions.resolve(sessionId)?.archivedAt;
  for (const session of getAutomationSessionMutationTargets(context, sessionId)) {
    if (!session.isArchived || session.archivedAt !== archivedAt) continue;
    session.isArchived = false;
    session.archivedAt = undefined;
    await flushFlags(context, session, { isArchived: false, archivedAt: null });
    trackSessionEvent(context, session, 'desktop_session_unarchived');
  }
}
