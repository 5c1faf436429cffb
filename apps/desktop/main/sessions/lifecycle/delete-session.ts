import { sleep } from '@ostral/core/async/delay';
import { clearSessionImageModel } from '@ostral/shared/session-tools/session-image-model';
import { unregisterSessionScopedToolCallbacks } from '@ostral/shared/session-tools/session-scoped-tool-callbacks';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { abandonTurn } from '../turn/abandon-turn';
import { dropAgent } from '../turn/drop-agent';

/** An engine that was just ended may still have files open in the session's folder. */
const ENGINE_EXIT_WAIT_MS = 100;

type EvictionReason = 'session_deleted' | 'session_reconciled_missing';

/** Releases everything that a session holds outside its folder. */
export function releaseSession(context: SessionContext, session: SessionInstance): void {
  context.stopGoalConvergenceWatch(session.id);
  unregisterSessionScopedToolCallbacks(session.id);
  clearSessionImageModel(session.id);
  if (context.spareAgent.isReservedFor(session.id)) context.spareAgent.clear();
  dropAgent(session);
}

/** Takes a session out of the manager. When its folder cannot be deleted, this rejects and the session stays. */
export async function evictSessionInstance(
  context: SessionContext,
  session: SessionInstance,
  reason: EvictionReason,
): Promise<void> {
  const { sessions, services, log } = context;
  const deleteFromDisk = reason === 'session_deleted';
  const hadAgent = session.agent !== null || context.spareAgent.isReservedFor(session.id);
  // First, so that nothing can start a turn in it, or write its folder back, during the waits below.
  sessions.delete(session.id);
  session.pendingBrowserWait?.reject(new Error('Session disposed'));
  session.pendingBrowserWait = null;
  await abandonTurn(context, session);
  releaseSession(context, session);
  if (hadAgent) await sleep(ENGINE_EXIT_WAIT_MS);
  try {
    await context.store.discardSessionPersistence({
      workspaceRootPath: session.workspace.rootPath,
      sessionId: session.id,
      deleteFromDisk,
    });
  } catch (error) {
    sessions.set(session.id, session);
    context.persistSession(session);
    throw error;
  }
  await services.chromeBroker
    ?.invalidateSessionChrome(session.id, reason)
    .catch((error: unknown) => log.warn(`Failed to release the browser of session ${session.id}:`, error));
  context.search.removeSession(session.id);
  context.events.sendUpdate(session, { kind: 'session_deleted' });
}

export async function deleteSession(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`Cannot delete session: ${sessionId} not found`);
    return;
  }
  const eviction = evictSessionInstance(context, session, 'session_deleted');
  context.deletingSessionIds.add(session.id);
  await eviction.finally(() => context.deletingSessionIds.delete(session.id));
  context.services.trackEvent('desktop_session_deleted', {
    session_id: session.id,
    workspace_id: session.workspace.id,
  });
  context.log.info(`Deleted session ${session.id}`);
}
