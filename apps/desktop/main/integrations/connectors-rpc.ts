/*
 * Answers requests for the tools of a managed integration by asking its MCP endpoint through the
 * backend with the user's token. The handler checks the parameters and looks in its cache; on a
 * miss it opens a client, lists the tools within a deadline and closes the client again. A failed
 * fetch comes back as `success: false` inside an `ok` envelope, so a caller has to look at both.
 */
import { ok } from '@ostral/contract/envelope';
import type { ConnectorsRpc, ConnectorToolsResult } from '@ostral/contract/rpc/connectors';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { ipcLog } from '@ostral/shared/logging/logger';
import { QuelmMcpClient } from '@ostral/shared/mcp/client';
import { findInvalidProperties } from '@ostral/shared/mcp/invalid-properties';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import type { AuthProvider } from '../auth/auth-provider';
import { resolveJwt } from '../backend/backend-fetch';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';
import { managedMcpEndpoint } from './managed-sources';

const TOOLS_CACHE_TTL_MS = 5 * 60_000;
const MANAGED_MCP_TIMEOUT_MS = 15_000;

interface ConnectorDeps {
  authProvider: AuthProvider;
  backendUrl: string;
}

const toolsParams = z.object({ workspaceId: z.string().min(1), sourceSlug: z.string().min(1) });

async function fetchManagedMcpTools(
  { authProvider, backendUrl }: ConnectorDeps,
  workspaceId: string,
  sourceSlug: string,
): Promise<ConnectorToolsResult> {
  const jwt = await resolveJwt(authProvider);
  if (!jwt) return { success: false, error: 'Authentication failed. Please reconnect this integration.' };
  const endpoint = managedMcpEndpoint({ backendUrl, jwt, workspaceId }, sourceSlug);
  ipcLog.info(`Fetching managed MCP tools via backend proxy: ${endpoint.url}`);
  const client = new QuelmMcpClient({ transport: 'http', ...endpoint });
  try {
    const tools = await withDeadline(client.listTools(), MANAGED_MCP_TIMEOUT_MS);
    // An empty list is truthy and counts as a success with no tools. A missing one is thrown, so
    // that it is logged and recorded like other failures.
    if (!tools) throw new Error('Managed MCP tools request timed out');
    return {
      success: true,
      tools: tools.map(({ name, description = '', inputSchema }) => ({
        name,
        description,
        // By itself the engine withholds only the tools whose own parameters are named so.
        ...(findInvalidProperties(inputSchema).some(({ path, key }) => path === key) && { isRefused: true }),
      })),
    };
  } catch (error) {
    ipcLog.error('Failed to fetch managed MCP tools:', error);
    recordError(error, { 'error.type': 'managed_mcp_tools_fetch_failed' });
    return { success: false, error: failureMessage(error, 'Failed to fetch tools from managed integration') };
  } finally {
    // A rejected close is dropped, because an error thrown out of `finally` would replace the
    // result chosen above.
    await client.close().catch(() => undefined);
  }
}

export function createConnectorRpcs(deps: ConnectorDeps): Handlers<ConnectorsRpc> {
  // Lives as long as this set of handlers. Entries are not removed on expiry but overwritten by
  // the next successful fetch for the same key.
  const cache = new Map<string, { result: ConnectorToolsResult; expiresAt: number }>();
  return {
    'connectors.getTools': async (params) => {
      const { workspaceId, sourceSlug } = toolsParams.parse(params);
      const key = `${workspaceId}:${sourceSlug}`;
      const cached = cache.get(key);
      if (cached && cached.expiresAt > Date.now()) return ok(cached.result);
      const result = await fetchManagedMcpTools(deps, workspaceId, sourceSlug);
      // Failures are not kept, so the next request tries again. The five minutes count from the
      // end of the fetch, not from the request.
      if (result.success) cache.set(key, { result, expiresAt: Date.now() + TOOLS_CACHE_TTL_MS });
      return ok(result);
    },
  };
}
