import { findLastAnswer } from '@ostral/core/transcript/turns';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { patchSidecar } from './session-changes';

async function setReadMark(
  context: SessionContext,
  session: SessionInstance,
  hasUnread: boolean,
  lastReadMessageId: string | undefined,
): Promise<void> {
  if (Boolean(session.hasUnread) === hasUnread && session.lastReadMessageId === lastReadMessageId) return;
  Object.assign(session, { hasUnread, lastReadMessageId });
  await patchSidecar(context, session, { hasUnread, lastReadMessageId });
  context.events.sendUpdate(session, {
    kind: 'metadata_flags',
    patch: { hasUnread, lastReadMessageId: lastReadMessageId ?? null },
  });
}

/**
 * No other run of its automation: what nobody has read is kept, and a report that was not opened would be cleared away. A
 * running session is left alone: more is about to arrive.
 */
export async function markSessionRead(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session || isSessionActive(session)) return;
  const lastReadMessageId = findLastAnswer(session.entries)?.uuid ?? session.lastReadMessageId;
  await setReadMark(context, session, false, lastReadMessageId);
}

export async function markSessionUnread(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (session) await setReadMark(context, session, true, undefined);
}

/** Records which session the user is looking at in a workspace, or with null that there is none. */
export function setActiveViewingSession(
  context: SessionContext,
  sessionId: string | null,
  workspaceId?: string,
): void {
  const session = sessionId ? context.sessions.resolve(sessionId) : null;
  const viewedWorkspaceId = session?.workspace.id ?? workspaceId;
  if (!viewedWorkspaceId) return;
  if (sessionId) context.viewingTracker.setActiveViewing(viewedWorkspaceId, session?.id ?? sessionId);
  else context.viewingTracker.clearActiveViewing(viewedWorkspaceId);

  if (session?.hasUnread && !isSessionActive(session)) {
    markSessionRead(context, session.id).catch((error: unknown) =>
      context.log.warn(`Failed to mark session ${session.id} read:`, error),
    );
  }
}
