/*
 * Assembles the card service from outside dependencies and two builders for the contexts that
 * integrations run in. Each call of a builder makes a new account resolver, dispatcher and logger
 * for one workspace, so a catalog read for one context is not reused by the next. An execute
 * context also carries the card and session ids, the local executor and the abort signal.
 */
import type { LocalExecutor } from '@ostral/action-cards-core/hook-contexts';
import { WorkspaceId } from '@ostral/ids/kinds';
import { createAccountResolver } from './contexts/account-resolver';
import { createWorkspaceMcpDispatcher, type DispatcherOptions } from './contexts/mcp-dispatcher';
import { createPassthroughLogger } from './contexts/passthrough-logger';
import { createIMessageLocalExecutor } from './integrations/imessage/local-executor';
import { ActionCardService, type ActionCardServiceDeps } from './service/action-card-service';
import type { HookContexts } from './service/service-context';

export type ActionCardDeps = Omit<ActionCardServiceDeps, keyof HookContexts> &
  Pick<DispatcherOptions, 'authProvider' | 'backendUrl'> & { localExec?: LocalExecutor };

/** The service, with its integrations connected to the workspace's accounts and their managed servers. */
export function createActionCardService(deps: ActionCardDeps): ActionCardService {
  const { authProvider, backendUrl, backendFetch, localExec = createIMessageLocalExecutor() } = deps;

  function buildContext(workspaceId: WorkspaceId, signal?: AbortSignal) {
    // The resolver and the dispatcher take the bare UUID, while the context itself keeps the typed
    // id.
    const uuid = WorkspaceId.uuid(workspaceId);
    return {
      workspaceId,
      accounts: createAccountResolver({ backendFetch, workspaceId: uuid }),
      mcp: createWorkspaceMcpDispatcher({ authProvider, backendUrl, workspaceId: uuid, signal }),
      logger: createPassthroughLogger(),
    };
  }

  return new ActionCardService({
    ...deps,
    // No signal is passed, so tool calls made from a create context keep the client's own time
    // limit.
    buildCreateContext: (workspaceId, accountSlug) => ({ ...buildContext(workspaceId), accountSlug }),
    buildExecuteContext: ({ id, workspaceId, sessionId, accountSlug }, signal) => ({
      ...buildContext(workspaceId, signal),
      actionCardId: id,
      sessionId,
      accountSlug,
      localExec,
      signal,
      retryAttempt: 0,
    }),
  });
}
