/*
 * Builds the table of session calls: it spreads in the turn and file handlers and adds those for
 * the model, usage figures and search. Params are parsed before answer is entered, so malformed
 * ones reject the handler's promise, while the work runs inside answer. Here the reads are marked
 * 'retry' and the change of model 'final'.
 */
import type { SessionRpc } from '@ostral/contract/rpc/session';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { updateSessionModel } from '../metadata/model-settings';
import { getUsageStats } from '../usage/usage-stats';
import { createSessionFileRpcs, type SessionFileDeps } from './session-file-rpcs';
import { nonEmpty, sessionParams } from './session-params';
import { createSessionTurnRpcs } from './session-turn-rpcs';

/**
 * The model stays unknown at this point and is checked by modelId inside answer, so a value of the
 * wrong type comes back as a failed answer.
 */
const modelParams = sessionParams.extend({
  workspaceId: nonEmpty,
  model: z.unknown().optional(),
  connection: z.string().optional(),
});
const modelId = z.string().trim().nullish();
const searchParams = z.object({
  query: nonEmpty,
  workspaceId: nonEmpty,
  goesOn: z.boolean().optional(),
});

export function createSessionRpcs(
  deps: SessionFileDeps,
): Handlers<Omit<SessionRpc, 'session.submitBugReport'>> {
  const { sessionManager } = deps;
  const { context } = sessionManager;
  return {
    ...createSessionTurnRpcs(sessionManager),
    ...createSessionFileRpcs(deps),

    'session.getModel': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      // No session and a session without a model both give null.
      return answer(
        'Failed to get session model',
        'retry',
        async () => (await sessionManager.getSession(sessionId))?.model ?? null,
      );
    },

    'session.setModel': async (params) => {
      const { sessionId, model, connection } = modelParams.parse(params);
      return answer('Failed to set session model', 'final', async () => {
        // The model is trimmed first: ' other ' becomes 'other', while '  ' becomes '' and then
        // null, the same as a model that was left out.
        await updateSessionModel(context, sessionId, modelId.parse(model) || null, connection);
        ipcLog.info(
          `Session ${sessionId} model updated to: ${model}${connection ? ` (connection: ${connection})` : ''}`,
        );
        return null;
      });
    },

    'session.getUsageStats': () => answer('Failed to get usage stats', 'retry', getUsageStats),

    'session.search': async (params) => {
      const { query, workspaceId, goesOn } = searchParams.parse(params);
      return answer('Failed to search sessions', 'retry', () =>
        context.search.search(query, workspaceId, goesOn),
      );
    },
  };
}
