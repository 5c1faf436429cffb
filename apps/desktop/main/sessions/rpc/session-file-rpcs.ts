import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fail, ok } from '@ostral/contract/envelope';
import type { SessionRpc } from '@ostral/contract/rpc/session';
import { deleteSessionDraft, getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import { listSessionFiles, listWorkspaceFiles } from '../../files/list-workspace-files';
import { answer, answerNull, RETRY } from '../../ipc/answer';
import { failureMessage } from '../../ipc/failure-message';
import type { Handlers } from '../../ipc/handlers';
import type { SessionManager } from '../session-manager';
import { SessionFolderWatch, scanSessionFolder } from './session-folder';
import { nonEmpty, sessionParams } from './session-params';

const NOTES_FILE = 'notes.md';

const notesParams = sessionParams.extend({ content: nonEmpty });
const draftParams = sessionParams.extend({ text: nonEmpty });
const listFilesParams = z.object({ workspaceId: nonEmpty, sessionId: nonEmpty.optional() });

export interface SessionFileDeps {
  sessionManager: SessionManager;
  broadcastFilesChanged(sessionId: string): void;
}

/** The members of the session family that are about files: the folder, its notes and the composer's draft. */
export function createSessionFileRpcs({ sessionManager, broadcastFilesChanged }: SessionFileDeps) {
  const folderWatch = new SessionFolderWatch(broadcastFilesChanged);
  const folderOf = (params: unknown) => sessionManager.getSessionPath(sessionParams.parse(params).sessionId);
  const draftKey = (sessionId: string) => sessionManager.context.sessions.resolve(sessionId)?.id ?? sessionId;

  return {
    'session.getFiles': async (params) => {
      const dir = folderOf(params);
      try {
        return ok(dir ? await scanSessionFolder(dir) : []);
      } catch (error) {
        ipcLog.error('Failed to get session files:', error);
        recordError(error, { 'error.type': 'session_files_failed' });
        return ok([]);
      }
    },

    'session.watchFiles': async (params) => {
      const dir = folderOf(params);
      if (dir) folderWatch.start(sessionParams.parse(params).sessionId, dir);
      return ok(null);
    },

    'session.unwatchFiles': async () => {
      folderWatch.stop();
      return ok(null);
    },

    'session.getNotes': async (params) => {
      const dir = folderOf(params);
      return ok(dir ? await readFile(join(dir, NOTES_FILE), 'utf8').catch(() => '') : '');
    },

    'session.setNotes': async (params) => {
      const { sessionId, content } = notesParams.parse(params);
      const dir = sessionManager.getSessionPath(sessionId);
      if (!dir) return fail('resource_not_found', `Session not found: ${sessionId}`);
      try {
        atomicWriteFileSync(join(dir, NOTES_FILE), content);
        return ok(null);
      } catch (error) {
        ipcLog.error('Failed to save session notes:', error);
        recordError(error, { 'error.type': 'session_notes_save_failed' });
        return fail('internal', failureMessage(error, 'Failed to save notes'), RETRY);
      }
    },

    'session.getDraft': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      return answer('Failed to get draft', () => getSessionDraft(draftKey(sessionId)), RETRY);
    },

    'session.setDraft': async (params) => {
      const { sessionId, text } = draftParams.parse(params);
      return answerNull('Failed to set draft', () => setSessionDraft(draftKey(sessionId), text));
    },

    'session.deleteDraft': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      return answerNull('Failed to delete draft', () => deleteSessionDraft(draftKey(sessionId)));
    },

    'session.listFiles': async (params) => {
      const { workspaceId, sessionId } = listFilesParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return fail('resource_not_found', 'Workspace not found');
      try {
        const { rootPath } = workspace;
        return ok({
          files: await (sessionId ? listSessionFiles(rootPath, sessionId) : listWorkspaceFiles(rootPath)),
        });
      } catch (error) {
        ipcLog.error('Failed to list workspace files:', error);
        return fail('internal', failureMessage(error, 'Failed to list workspace files'), RETRY);
      }
    },
  } satisfies Partial<Handlers<SessionRpc>>;
}
