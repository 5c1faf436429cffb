/*
 * Carries out a parsed session command by picking the function for its type. Most changes of a
 * session's settings go through saved, which answers only once the store confirms the write. The
 * remaining commands return the result of their function directly, be it a value or a promise.
 */
import type { SessionCommand, SessionCommandResult } from '@ostral/core/sessions/session-command';
import { ipcLog } from '@ostral/shared/logging/logger';
import { completeAuthRequest } from '../auth-requests/complete-auth-request';
import { setSessionConnection } from '../connections/set-session-connection';
import { archiveSession, flagSession, unarchiveSession, unflagSession } from '../metadata/flag-and-archive';
import {
  setSessionContextWindowBeforeCompaction,
  setSessionEffort,
  setSessionImageModel,
} from '../metadata/model-settings';
import { markSessionRead, markSessionUnread } from '../metadata/read-marks';
import { setSessionLabel } from '../metadata/session-labels';
import {
  renameChat,
  setSessionHidden,
  setSessionProject,
  setSessionSchedule,
  updateWorkingDirectory,
} from '../metadata/session-settings';
import type { SessionContext } from '../session-context';
import type { SessionManager } from '../session-manager';
import { revokeShare, shareToViewer, updateShare } from '../sharing/share-session';
import { refreshDescription } from '../titles/description';
import { refreshTitle } from '../titles/generate-title';

export interface SessionCommandDeps {
  sessionManager: SessionManager;
  showItemInFolder(path: string): Promise<void>;
}

type Outcome = SessionCommandResult | void;

/** What the user changed is on disk before they are told that it is saved. */
async function saved(
  { sessions, store }: SessionContext,
  sessionId: string,
  change: Promise<void> | void,
): Promise<void> {
  // The change was already started when the argument was evaluated. If it rejects, the error goes
  // to the caller and no save is demanded.
  await change;
  // The session is looked up after the change. If the lookup finds nothing, the id as given is
  // used.
  await store.requireSaved(sessions.resolve(sessionId)?.id ?? sessionId);
}

async function takeOutOfArchive(context: SessionContext, sessionId: string): Promise<void> {
  // Comes first, so that a failure to unarchive leaves the task as it was.
  await unarchiveSession(context, sessionId);
  const { id, todoTaskId: taskId } = context.sessions.resolve(sessionId) ?? {};
  // Only a chat that belongs to a task has one to reopen, and without the optional service this
  // step is skipped.
  if (id && taskId) await context.services.reopenTaskWithChat?.({ taskId, sessionId: id });
}

/**
 * The result may be a plain value or a promise, so callers have to await it. Errors are not caught
 * here.
 */
export function handleSessionCommand(
  { sessionManager, showItemInFolder }: SessionCommandDeps,
  sessionId: string,
  command: SessionCommand,
): Outcome | Promise<Outcome> {
  const { context } = sessionManager;
  switch (command.type) {
    case 'flag':
      return saved(context, sessionId, flagSession(context, sessionId));
    case 'unflag':
      return saved(context, sessionId, unflagSession(context, sessionId));
    case 'archive':
      return saved(context, sessionId, archiveSession(context, sessionId));
    case 'unarchive':
      return saved(context, sessionId, takeOutOfArchive(context, sessionId));
    case 'rename':
      return saved(context, sessionId, renameChat(context, sessionId, command.name));
    case 'markRead':
      // Read marks are returned without saved, so this reply does not demand that they are on
      // disk.
      return markSessionRead(context, sessionId);
    case 'markUnread':
      return markSessionUnread(context, sessionId);
    case 'setEffort':
      return saved(context, sessionId, setSessionEffort(context, sessionId, command.effort));
    case 'setContextWindowBeforeCompaction':
      // The schema lets the value be null or absent; both reach the setter as undefined.
      return saved(
        context,
        sessionId,
        setSessionContextWindowBeforeCompaction(context, sessionId, command.value ?? undefined),
      );
    case 'setImageModel':
      return saved(context, sessionId, setSessionImageModel(context, sessionId, command.model));
    case 'updateWorkingDirectory':
      return saved(context, sessionId, updateWorkingDirectory(context, sessionId, command.dir));
    case 'setLabel':
      // An empty label counts as no label: null, an empty string and an absent field all arrive as
      // undefined. setProject treats its id the same way.
      return saved(context, sessionId, setSessionLabel(context, sessionId, command.label || undefined));
    case 'setProject':
      return saved(context, sessionId, setSessionProject(context, sessionId, command.projectId || undefined));
    case 'setHidden':
      return setSessionHidden(context, sessionId, command.hidden);
    case 'setSchedule':
      // Null is passed on unchanged here, unlike in the commands above that turn it into
      // undefined.
      return saved(context, sessionId, setSessionSchedule(context, sessionId, command.scheduledAt));
    case 'pendingInputPromoteNow':
      // Pending inputs are handled by the session manager itself, so these two commands need no
      // context.
      return sessionManager.pendingInputPromoteNow(sessionId, command.pendingInputId);
    case 'pendingInputDelete':
      return sessionManager.pendingInputDelete(sessionId, command.pendingInputId);
    case 'showInFinder': {
      const path = sessionManager.getSessionPath(sessionId);
      // Without a path there is nothing to show, and the command answers null instead of failing.
      return path ? showItemInFolder(path) : null;
    }
    case 'copyPath': {
      const path = sessionManager.getSessionPath(sessionId);
      // The page needs the path itself here, so a missing one is reported as success: false.
      return path ? { success: true, path } : { success: false };
    }
    case 'shareToViewer':
      return shareToViewer(context, sessionId);
    case 'updateShare':
      return updateShare(context, sessionId);
    case 'revokeShare':
      return revokeShare(context, sessionId);
    case 'completeAuth':
      // The whole command is handed over, since its success, cancelled and error fields together
      // describe how the request ended.
      return completeAuthRequest(context, sessionId, command);
    case 'refreshTitle':
      return refreshTitle(context, sessionId);
    case 'refreshDescription':
      ipcLog.info(`refreshDescription received for session ${sessionId}`);
      return refreshDescription(context, sessionId);
    case 'setConnection':
      ipcLog.info(`setConnection received for session ${sessionId}, connection: ${command.connectionSlug}`);
      return setSessionConnection(context, sessionId, command.connectionSlug);
    case 'forkAtMessage':
      ipcLog.info(`forkAtMessage received for session ${sessionId}`);
      return sessionManager.forkSessionAtMessage(sessionId, command.messageUuid);
  }
}
