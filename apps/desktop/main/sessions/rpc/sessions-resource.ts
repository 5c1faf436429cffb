/*
 * Serves the sessions resource: it reads lists and single sessions, creates and deletes them, and
 * runs commands on them through handleSessionCommand. The work runs inside answer, marked 'retry'
 * for the reads and 'final' for the changes. Creating and deleting broadcast an invalidation once
 * the manager has succeeded, so a failure announces nothing.
 */
import type { SessionsResource } from '@ostral/contract/resources/sessions';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { startSpareAgent } from '../turn/start-spare-agent';
import { rendererCreateSessionOptionsSchema, sanitizeRendererCreateSessionOptions } from './renderer-options';
import { parseSessionCommand } from './session-command-schema';
import { handleSessionCommand, type SessionCommandDeps } from './session-commands';
import { nonEmpty, sessionParams } from './session-params';

const listParams = z.object({ workspaceId: z.string().optional() });
/**
 * Zero is rejected here, so the truth test on maxEntries in get only tells a given limit from an
 * absent one.
 */
const getParams = sessionParams.extend({ maxEntries: z.number().int().positive().optional() });
const createParams = z.object({ workspaceId: nonEmpty, options: rendererCreateSessionOptionsSchema });

interface SessionsDeps extends SessionCommandDeps {
  broadcastInvalidation(resource: 'sessions'): void;
}

export function createSessionsHandler(deps: SessionsDeps): ResourceHandlers<SessionsResource> {
  const { sessionManager, broadcastInvalidation } = deps;
  return {
    // The params are parsed inside the callback, so malformed ones come back as a failed answer;
    // in get, create and delete they reject the promise instead.
    bootstrap: (params) =>
      answer('Failed to bootstrap sessions', 'retry', () =>
        sessionManager.getSessionHydrationPayload(listParams.parse(params).workspaceId),
      ),

    list: (params) =>
      answer('Failed to list sessions', 'retry', () =>
        sessionManager.getSessions(listParams.parse(params).workspaceId),
      ),

    get: async (params) => {
      const { sessionId, maxEntries } = getParams.parse(params);
      return answer('Failed to get session', 'retry', () =>
        maxEntries
          ? sessionManager.getSessionEnd(sessionId, maxEntries)
          : sessionManager.getSession(sessionId),
      );
    },

    create: async (params) => {
      const { workspaceId, options } = createParams.parse(params);
      return answer('Failed to create session', 'final', async () => {
        const session = await sessionManager.createSession(
          workspaceId,
          sanitizeRendererCreateSessionOptions(options),
        );
        ipcLog.info(`sessions.create: Created session in workspace ${workspaceId}`);
        broadcastInvalidation('sessions');
        // Not awaited, so the answer with the new session does not wait for the spare agent.
        void startSpareAgent(sessionManager.context, session.id);
        return session;
      });
    },

    delete: async (params) => {
      const { sessionId } = sessionParams.parse(params);
      return answer('Failed to delete session', 'final', async () => {
        await sessionManager.deleteSessionWhole(sessionId);
        ipcLog.info(`sessions.delete: Deleted session ${sessionId}`);
        broadcastInvalidation('sessions');
      });
    },

    update: async (params) => {
      const { sessionId } = sessionParams.parse(params);
      // The command is parsed inside the callback, so an unknown type is answered with its own
      // message, such as 'Unknown session command: {"type":"explode"}'. A command without a result
      // is answered with null.
      return answer(
        'Failed to execute session command',
        'final',
        async () =>
          (await handleSessionCommand(deps, sessionId, parseSessionCommand(params.command))) ?? null,
      );
    },
  };
}
