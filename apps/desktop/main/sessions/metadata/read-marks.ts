import { findLastAnswer } from '@ostral/core/transcript/turns';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { getAutomationSessionMutationTargets, patchSidecar } from './session-changes';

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

/** A running session is left alone: more is about to arrive. */
export async function markSessionRead(context: SessionContext, sessionId: string): Promise<void> {
  for (const session of getAutomationSessionMutationTargets(context, sessionId)) {
    if (isSessionActive(session)) continue;
    await setReadMark(
      context,
      session,
      false,
      findLastAnswer(session.entries)?.uuid ?? session.lastReadMessageId,
    );
  }
}

export async function markSessionUnread(context: SessionContext, sessionId: string): Promise<void> {
  for (const session of getAutomationSessionMutationTargets(context, sessionId))
    await setReadMark(context, session, true, undefined);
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
