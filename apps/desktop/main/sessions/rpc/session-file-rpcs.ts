/*
 * Serves the requests of a page about the files of a session: its folder, its notes, the draft in
 * the composer and the files attached to it. Handlers that take parameters parse them first, then
 * resolve the session or its folder. Much of the work runs inside answer, which is given a failure
 * text and either 'retry' or 'final'. Draft changes are stored first and then sent out as events,
 * which keeps several windows in step.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTask } from 'node:timers/promises';
import { fail, ok } from '@ostral/contract/envelope';
import type { SessionRpc } from '@ostral/contract/rpc/session';
import { chatOfDraft } from '@ostral/core/sessions/answer-draft';
import { keptFileSchema, setDraftFiles } from '@ostral/shared/config/draft-files';
import { getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { attachmentSchema, keepContent } from '../../attachments/draft-file';
import { findCopy } from '../../attachments/shown-file';
import { listSessionFiles, listWorkspaceFiles } from '../../files/list-workspace-files';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { requireWorkspace } from '../../ipc/require-workspace';
import type { SessionManager } from '../session-manager';
import { SessionFolderWatch, scanSessionFolder } from './session-folder';
import { nonEmpty, sessionParams } from './session-params';

const NOTES_FILE = 'notes.md';

const notesParams = sessionParams.extend({ content: nonEmpty });
const copyParams = sessionParams.extend({ path: nonEmpty });
const draftParams = sessionParams.extend({ text: nonEmpty });
const draftFilesParams = sessionParams.extend({ files: z.array(keptFileSchema) });
const listFilesParams = z.object({ workspaceId: nonEmpty, sessionId: nonEmpty.optional() });

export interface SessionFileDeps {
  sessionManager: SessionManager;
  broadcastFilesChanged(sessionId: string): void;
}

/** The members of the session family that are about files: the folder, its notes and the composer's draft. */
export function createSessionFileRpcs({ sessionManager, broadcastFilesChanged }: SessionFileDeps) {
  // One watch serves all calls to these handlers, which is why session.unwatchFiles needs no
  // session id.
  const folderWatch = new SessionFolderWatch(broadcastFilesChanged);
  const folderOf = (params: unknown) => sessionManager.getSessionPath(sessionParams.parse(params).sessionId);
  const { sessions, events, flushSession } = sessionManager.context;

  /** A chat has one draft, and so has each question in it: what one window saves, every window shows. */
  function saveDraft(handle: string, text: string): null {
    // Drafts are stored under the session's own id, so a handle is resolved first. One that
    // resolves to nothing is used as it stands.
    const sessionId = sessions.resolve(handle)?.id ?? handle;
    setSessionDraft(sessionId, text);
    // The id may belong to a question inside a chat. The chat is looked up for its workspace,
    // while the event keeps the id the draft was saved under.
    const chat = sessions.get(chatOfDraft(sessionId));
    if (chat)
      events.sendEvent(
        { type: 'ostral_update', sessionId, patch: { kind: 'draft', text } },
        chat.workspace.id,
      );
    return null;
  }

  return {
    'session.getFiles': async (params) => {
      const dir = folderOf(params);
      try {
        return ok(dir ? await scanSessionFolder(dir) : []);
      } catch (error) {
        ipcLog.error('Failed to get session files:', error);
        recordError(error, { 'error.type': 'session_files_failed' });
        // A failed scan is logged and recorded, but the page gets an empty list, the same as for a
        // session without a folder.
        return ok([]);
      }
    },

    'session.watchFiles': async (params) => {
      const dir = folderOf(params);
      // Without a folder no watch is started, and the call still succeeds.
      if (dir) folderWatch.start(sessionParams.parse(params).sessionId, dir);
      return ok(null);
    },

    'session.unwatchFiles': async () => {
      folderWatch.stop();
      return ok(null);
    },

    'session.findCopy': async (params) => {
      const { sessionId, path } = copyParams.parse(params);
      const session = sessions.resolve(sessionId);
      return answer('Failed to find a file', 'final', async () => {
        if (!session) return null;
        const { id, workspace } = session;
        return (await findCopy({ workspaceRootPath: workspace.rootPath, sessionId: id }, path)) ?? null;
      });
    },

    'session.getNotes': async (params) => {
      const dir = folderOf(params);
      // Any read error gives empty notes, which covers a session whose notes file does not exist
      // yet.
      return ok(dir ? await readFile(join(dir, NOTES_FILE), 'utf8').catch(() => '') : '');
    },

    'session.setNotes': async (params) => {
      const { sessionId, content } = notesParams.parse(params);
      const dir = sessionManager.getSessionPath(sessionId);
      // Answered before the write is tried, so a missing session is not reported as a save worth
      // retrying.
      if (!dir) return fail('resource_not_found', `Session not found: ${sessionId}`);
      return answer('Failed to save notes', 'retry', () => {
        try {
          atomicWriteFileSync(join(dir, NOTES_FILE), content);
          return null;
        } catch (error) {
          recordError(error, { 'error.type': 'session_notes_save_failed' });
          // Recording must not swallow the error: without the rethrow, the page would be told that
          // its notes were saved.
          throw error;
        }
      });
    },

    'session.getDraft': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      return answer('Failed to get draft', 'retry', () =>
        getSessionDraft(sessions.resolve(sessionId)?.id ?? sessionId),
      );
    },

    'session.setDraft': async (params) => {
      const { sessionId, text } = draftParams.parse(params);
      return answer('Failed to set draft', 'final', () => saveDraft(sessionId, text));
    },

    'session.deleteDraft': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      const session = sessions.resolve(sessionId);
      const id = session?.id ?? sessionId;
      // Remembered before the waits below and compared after them. If the draft was 'Hi' and has
      // become 'Hey' by then, it is kept; if it is still 'Hi', it is cleared.
      const draft = getSessionDraft(id);
      // It may have become a message, which a crash would take until its chat is on disk.
      await nextTask();
      // Read only after the pause, so that a send arriving right behind this call can have set it.
      // Waiting for it before the flush lets the new message be part of what is written.
      await session?.sendAdmission;
      // If this rejects, the handler ends here and the draft remains, so the text is not lost
      // along with the unsaved message.
      await flushSession(id);
      return answer('Failed to delete draft', 'final', () =>
        // Meanwhile, the next one may have been begun.
        getSessionDraft(id) === draft ? saveDraft(id, '') : null,
      );
    },

    'session.keepDraftFile': async (params) => {
      const { file } = z.object({ file: attachmentSchema }).parse(params);
      // Only the reference to the kept content is returned. The draft itself changes when the page
      // calls session.setDraftFiles.
      return answer('Failed to keep a file', 'retry', async () => (await keepContent(file)).keptAs);
    },

    'session.setDraftFiles': async (params) => {
      const { sessionId, files } = draftFilesParams.parse(params);
      return answer('Failed to keep the files of a draft', 'retry', async () => {
        const session = sessions.resolve(sessionId);
        // An unknown session stores nothing here, whereas the text of a draft is saved even under
        // an unresolved handle.
        if (!session) return null;
        setDraftFiles(session.id, files);
        events.sendUpdate(session, { kind: 'draft_files', files });
        return null;
      });
    },

    'session.listFiles': async (params) => {
      const { workspaceId, sessionId } = listFilesParams.parse(params);
      return answer('Failed to list workspace files', 'retry', async () => {
        const { rootPath } = requireWorkspace(workspaceId);
        // With a session id the listing is that of the session; without one it covers the
        // workspace.
        return {
          files: await (sessionId ? listSessionFiles(rootPath, sessionId) : listWorkspaceFiles(rootPath)),
        };
      });
    },
  } satisfies Partial<Handlers<SessionRpc>>;
}
