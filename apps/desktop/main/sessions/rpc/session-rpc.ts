import { fail } from '@ostral/contract/envelope';
import type { SessionRpc } from '@ostral/contract/rpc/session';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { type BugReportBackend, BugReportSubmission } from '../../bug-reports/bug-report-submission';
import { answer, answerNull, RETRY } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { updateSessionModel } from '../metadata/model-settings';
import { localClaudeSdkRuntimeBindingFromSession } from '../store/runtime-binding';
import { getUsageStats } from '../usage/usage-stats';
import { createSessionFileRpcs, type SessionFileDeps } from './session-file-rpcs';
import { nonEmpty, sessionParams } from './session-params';
import { createSessionTurnRpcs } from './session-turn-rpcs';

const modelParams = sessionParams.extend({
  workspaceId: nonEmpty,
  model: z.unknown().optional(),
  connection: z.string().optional(),
});
const modelId = z.string().trim().nullish();
const searchParams = z.object({ query: nonEmpty, workspaceId: nonEmpty });
const bugReportParams = sessionParams.extend({ description: nonEmpty });

export function createSessionRpcs(deps: SessionFileDeps & BugReportBackend): Handlers<SessionRpc> {
  const { sessionManager } = deps;
  const { context } = sessionManager;
  return {
    ...createSessionTurnRpcs(sessionManager),
    ...createSessionFileRpcs(deps),

    'session.getModel': async (params) => {
      const { sessionId } = sessionParams.parse(params);
      return answer(
        'Failed to get session model',
        async () => (await sessionManager.getSession(sessionId))?.model ?? null,
        RETRY,
      );
    },

    'session.setModel': async (params) => {
      const { sessionId, model, connection } = modelParams.parse(params);
      return answerNull('Failed to set session model', async () => {
        await updateSessionModel(context, sessionId, modelId.parse(model) || null, connection);
        ipcLog.info(
          `Session ${sessionId} model updated to: ${model}${connection ? ` (connection: ${connection})` : ''}`,
        );
      });
    },

    'session.getUsageStats': () => answer('Failed to get usage stats', getUsageStats, RETRY),

    'session.search': async (params) => {
      const { query, workspaceId } = searchParams.parse(params);
      return answer('Failed to search sessions', () => context.search.search(query, workspaceId), RETRY);
    },

    'session.submitBugReport': async (params) => {
      const { sessionId, description } = bugReportParams.parse(params);
      const session = context.sessions.resolve(sessionId);
      if (!session) return fail('resource_not_found', `Session not found: ${sessionId}`);
      const sessionDir = sessionManager.getSessionPath(sessionId);
      if (!sessionDir) return fail('resource_not_found', `Session directory not found for ${sessionId}`);
      // The archive should show the session as it is now.
      await context.flushSession(session.id);
      const { sdkSessionId } = localClaudeSdkRuntimeBindingFromSession(session);
      return new BugReportSubmission(deps, { sessionId, description, sessionDir, sdkSessionId }).run();
    },
  };
}
