import type { McpCallTarget, WorkspaceMcpDispatcher } from '@ostral/action-cards-core/hook-contexts';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import type { McpDispatchError } from '@ostral/action-cards-core/send-error';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';
import { QuelmMcpClient } from '@ostral/shared/mcp/client';
import type { AuthProvider } from '../../auth/auth-provider';
import { resolveJwt } from '../../backend/backend-fetch';
import { buildManagedMcpServers } from '../../integrations/managed-sources';
import { classifyResult, classifyThrown, isAnswerLost } from './mcp-outcomes';

const TIMED_OUT = err({ class: 'timeout' });
/** The longest that a timer takes. */
const NO_LIMIT_MS = 2 ** 31 - 1;

export interface DispatcherOptions {
  authProvider: Pick<AuthProvider, 'resolveCredential'>;
  backendUrl: string;
  /** The bare UUID. */
  workspaceId: string;
  /** Ends a call, which otherwise has a minute: an answer that got lost with the line never comes. */
  signal?: AbortSignal;
}

type Dispatched<Value> = Result<Value, McpDispatchError>;

/** Ends the wait, not the operation. */
function raceWithAbort<Value>(
  operation: Promise<Dispatched<Value>>,
  signal: AbortSignal | undefined,
): Promise<Dispatched<Value>> {
  return new Promise((resolve, reject) => {
    const onAbort = () => resolve(TIMED_OUT);
    signal?.addEventListener('abort', onAbort, { once: true });
    operation.then(resolve, reject).finally(() => signal?.removeEventListener('abort', onAbort));
  });
}

async function createClient(
  { authProvider, backendUrl, workspaceId }: DispatcherOptions,
  account: string,
): Promise<Dispatched<QuelmMcpClient>> {
  try {
    const jwt = await resolveJwt(authProvider);
    const server = jwt
      ? (await buildManagedMcpServers({ backendUrl, jwt, workspaceId })).servers[account]
      : undefined;
    if (server?.type !== 'http') return err({ class: 'auth_revoked' });
    // The header tells the backend that this is the application's own call, and not the agent's.
    return ok(
      new QuelmMcpClient({
        transport: 'http',
        url: server.url,
        headers: { ...server.headers, 'x-ostral-internal': 'true' },
      }),
    );
  } catch (error) {
    mainLog.warn('[action-card-mcp] catalog fetch failed', {
      workspace: workspaceId,
      message: toErrorMessage(error),
    });
    return err({ class: 'transport_error', cause: 'catalog_fetch_failed' });
  }
}

async function callTool(
  client: QuelmMcpClient,
  tool: string,
  args: Record<string, unknown>,
  signal: AbortSignal | undefined,
): Promise<Dispatched<unknown>> {
  let isDispatched = false;
  try {
    await client.connect();
    // A connection that came up after the time was over must not carry a send that is already reported.
    if (signal?.aborted) return TIMED_OUT;
    isDispatched = true;
    return classifyResult(await client.callTool(tool, args, { timeout: signal && NO_LIMIT_MS }));
  } catch (error) {
    // To report a lost answer as a network failure would invite a retry, and so a second send.
    return isDispatched && isAnswerLost(error) ? TIMED_OUT : err(classifyThrown(error));
  } finally {
    await client.close().catch(() => undefined);
  }
}

/** Every call opens a connection of its own and closes it. */
export function createWorkspaceMcpDispatcher(options: DispatcherOptions): WorkspaceMcpDispatcher {
  const { signal } = options;
  return {
    async call({ account, tool }: McpCallTarget, args) {
      if (signal?.aborted) return TIMED_OUT;
      if (!account) return err({ class: 'transport_error', cause: 'no_account_in_target' });
      const client = await raceWithAbort(createClient(options, account), signal);
      if (!client.ok) return client;
      const outcome = await raceWithAbort(callTool(client.value, tool, args, signal), signal);
      // Closing is what ends a call that is no longer waited for.
      if (signal?.aborted) await client.value.close().catch(() => undefined);
      return outcome;
    },
  };
}
