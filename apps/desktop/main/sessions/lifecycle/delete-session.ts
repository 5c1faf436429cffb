import { existsSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { deleteDraftFiles } from '@ostral/shared/config/draft-files';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { clearSessionImageModel } from '@ostral/shared/session-tools/session-image-model';
import { unregisterSessionScopedToolCallbacks } from '@ostral/shared/session-tools/session-scoped-tool-callbacks';
import type { SdkTranscriptBinding } from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  getFormerVersionsPath,
  getSessionPath,
  ostralSidecarPath,
} from '@ostral/shared/sessions/session-paths';
import { deleteTranscripts } from '../../session-runtime/local/delete-transcripts';
import {
  localClaudeSdkRuntimeBindingFromSession,
  matchesRuntimeSessionId,
} from '../../session-runtime/local/runtime-binding';
import { ensureLocalClaudeSdkCwdBinding } from '../../session-runtime/local/sdk-cwd-integrity';
import { saveBasics } from '../metadata/session-changes';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { withdrawShare } from '../sharing/share-session';
import { abandonTurn } from '../turn/abandon-turn';
import { dropAgent } from '../turn/drop-agent';
import { listKnownFiles, noteFiles, ownFolderOf } from '../turn/known-files';

/** An engine that was just ended may still have files open in the session's folder. */
const ENGINE_EXIT_WAIT_MS = 100;
/** For a retry with clean context, which copies the conversation: the copy is to go, too. */
const ADMISSION_WAIT_MS = 3000;

/** The folder of a session whose workspace is deleted goes with that. */
type EvictionReason = 'session_deleted' | 'workspace_deleted' | 'session_reconciled_missing';

/** Releases everything that a session holds outside its folder. */
export function releaseSession(context: SessionContext, session: SessionInstance): void {
  context.stopGoalConvergenceWatch(session.id);
  unregisterSessionScopedToolCallbacks(session.id);
  clearSessionImageModel(session.id);
  if (context.spareAgent.isReservedFor(session.id)) context.spareAgent.clear();
  dropAgent(session);
}

/** Whether another workspace has the session's folder, as after a user has moved or copied it there. */
export function isInOtherWorkspace({ id, workspace }: SessionInstance): boolean {
  return getWorkspaces().some(
    ({ rootPath }) => rootPath !== workspace.rootPath && existsSync(ostralSidecarPath(rootPath, id)),
  );
}

/** Every transcript that the engine has written for a session out of the manager, unless another continues it. */
function transcriptsOf(
  { sessions, store }: SessionContext,
  session: SessionInstance,
): SdkTranscriptBinding[] {
  const sidecar = store.readSessionSidecar(session.workspace.rootPath, session.id);
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  const ids = new Set([sdkSessionId, sidecar?.sdkSessionId, ...(sidecar?.formerSdkSessionIds ?? [])]);
  return [...ids]
    .filter((id) => id !== undefined)
    .filter((id) => !sessions.list().some((other) => matchesRuntimeSessionId(other, id)))
    .map((id) => ({ sdkSessionId: id, sdkCwd }));
}

/** Until its next message, a fork that an earlier version made works in the folder of the original. */
async function moveForksOut(context: SessionContext, { workspace, id }: SessionInstance): Promise<void> {
  const folder = getSessionPath(workspace.rootPath, id);
  for (const fork of context.sessions.list())
    if (localClaudeSdkRuntimeBindingFromSession(fork).sdkCwd === folder)
      await ensureLocalClaudeSdkCwdBinding(fork, context);
}

/** What another chat has handed over from its folder goes on in that chat's. */
async function moveResultsOut(context: SessionContext, deleted: SessionInstance): Promise<void> {
  const folder = ownFolderOf(deleted);
  const isInside = (path: string) => path.startsWith(folder + sep) && existsSync(path);
  for (const session of context.sessions.list()) {
    const { fileVersions = {}, folders = [] } = session;
    if (!Object.keys(fileVersions).some(isInside)) continue;
    await context.ensureMessagesLoaded(session);
    const results = [...listKnownFiles(session).handedOver].filter(isInside);
    if (results.length === 0) continue;
    const place = join(ownFolderOf(session), deleted.id);
    for (const path of results) {
      const moved = join(place, relative(folder, path));
      await cp(path, moved, { recursive: true, preserveTimestamps: true });
      // Its agent hears of the new place.
      noteFiles(session, [{ path: moved, version: '' }]);
    }
    session.folders = [...folders, { path: folder, id: deleted.id }, { path: place, id: deleted.id }];
    saveBasics(context, session, { folders: session.folders });
  }
}

/** Takes a session out of the manager. When its folder cannot be deleted, this rejects and the session stays. */
export async function evictSessionInstance(
  context: SessionContext,
  session: SessionInstance,
  reason: EvictionReason,
): Promise<void> {
  const { sessions, services, log } = context;
  const deleteFromDisk = reason === 'session_deleted';
  const { rootPath } = session.workspace;
  const { agent } = session;
  const hadAgent = agent !== null || context.spareAgent.isReservedFor(session.id);
  // First, so that nothing can start a turn in it, or write its folder back, during the waits below.
  sessions.delete(session.id);
  await abandonTurn(context, session);
  await withDeadline(Promise.resolve(session.sendAdmission), ADMISSION_WAIT_MS);
  await session.forks;
  releaseSession(context, session);
  if (hadAgent) await sleep(ENGINE_EXIT_WAIT_MS);
  const goesOn = reason === 'session_reconciled_missing' || isInOtherWorkspace(session);
  const transcripts = goesOn ? [] : transcriptsOf(context, session);
  try {
    if (deleteFromDisk) {
      await moveForksOut(context, session);
      await moveResultsOut(context, session);
    }
    await context.store.discardSessionPersistence({
      workspaceRootPath: rootPath,
      sessionId: session.id,
      deleteFromDisk,
    });
  } catch (error) {
    sessions.set(session.id, session);
    context.persistSession(session);
    throw error;
  }
  if (!goesOn)
    await deleteDraftFiles(session.id).catch((error: unknown) =>
      log.warn(`Failed to delete the unsent files of session ${session.id}:`, error),
    );
  await deleteTranscripts(transcripts);
  // An engine that was in the middle of a turn writes its last rows as it exits.
  void agent?.hasLeft?.then(() => deleteTranscripts(transcripts));
  await services.chromeBroker
    ?.invalidateSessionChrome(session.id, reason)
    .catch((error: unknown) => log.warn(`Failed to release the browser of session ${session.id}:`, error));
  context.search.removeSession(session.id);
  context.events.sendUpdate(session, { kind: 'session_deleted' });
}

async function removeSession(
  context: SessionContext,
  sessionId: string,
): Promise<SessionInstance | undefined> {
  await withdrawShare(context, sessionId);
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`Cannot delete session: ${sessionId} not found`);
    return undefined;
  }
  const eviction = evictSessionInstance(context, session, 'session_deleted');
  context.deletingSessionIds.add(session.id);
  await eviction.finally(() => context.deletingSessionIds.delete(session.id));
  context.services.trackEvent('desktop_session_deleted', {
    session_id: session.id,
    workspace_id: session.workspace.id,
  });
  context.log.info(`Deleted session ${session.id}`);
  return session;
}

/**
 * For the application, which clears away older runs. What the user may want back stays: their documents as they were, and
 * what a run of the heartbeat has proposed, which later runs look up.
 */
export async function deleteSession(context: SessionContext, sessionId: string): Promise<void> {
  await removeSession(context, sessionId);
}

/** For the user, whom the question tells what goes with the chat. */
export async function deleteSessionWhole(context: SessionContext, sessionId: string): Promise<void> {
  const session = await removeSession(context, sessionId);
  if (!session) return;
  const { id, workspace } = session;
  const copies = getFormerVersionsPath(workspace.rootPath, id);
  await rm(copies, { recursive: true, force: true, maxRetries: 3 }).catch((error: unknown) =>
    context.log.warn(`Could not delete ${copies}:`, error),
  );
  await context.services.actionCardService?.deleteOfSession(workspace.id, id);
}
