import { fail, ok } from '@ostral/contract/envelope';
import type { LocalMcpConnectionRpc } from '@ostral/contract/rpc/local-mcp';
import {
  localMcpCredentialHelpParamsSchema,
  localMcpReconnectServerParamsSchema,
} from '@ostral/core/local-mcp/server-records';
import type { Failure } from '@ostral/shared/local-mcp/failure';
import type { Handlers } from '../../ipc/handlers';
import { parseBrowserAuthUrl } from '../browser-auth-url';
import { categoryForStartOAuthError, recoveryForStartOAuthError } from '../failure-mapping';
import { guarded, messageWithDetail, RETRY, refusal, validated } from './answers';
import { LocalMcpCheckServerParams, LocalMcpStartOAuthParams } from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';

export function createLocalMcpConnectionRpcs({
  statusService,
  reconnectService,
  browserReturnServer,
  openExternal,
  broadcastInvalidation,
}: LocalMcpRpcDeps): Handlers<LocalMcpConnectionRpc> {
  function answerSession(result: { ok: true; sessionId: string } | Failure<string>) {
    if (!result.ok)
      return result.error === 'status_mismatch'
        ? fail('conflict', result.message, RETRY)
        : fail('input_invalid', result.message);
    broadcastInvalidation('sessions');
    return ok({ sessionId: result.sessionId });
  }

  return {
    'localMcp.checkServer': validated(
      LocalMcpCheckServerParams,
      {
        invalid: 'Invalid local MCP check request',
        invalidRecovery: RETRY,
        failed: 'Failed to check MCP server',
      },
      async (request) => {
        const check = await statusService.checkServer(request);
        if (!check.ok) return refusal(check);
        broadcastInvalidation('localMcpConfig');
        return ok(check.status);
      },
    ),

    'localMcp.startOAuth': validated(
      LocalMcpStartOAuthParams,
      { invalid: 'Invalid local MCP OAuth request', failed: 'Failed to start MCP account connection' },
      async (request) => {
        const listener = await browserReturnServer.ensureAvailable();
        if (!listener.ok) return fail('conflict', messageWithDetail(listener), RETRY);
        const started = await statusService.startOAuth(request);
        if (!started.ok)
          return fail(
            categoryForStartOAuthError(started.error),
            messageWithDetail(started),
            recoveryForStartOAuthError(started.error),
          );
        if (started.status === 'authorization_url') {
          const url = parseBrowserAuthUrl(started.authUrl);
          if (!url) return fail('input_invalid', 'OAuth provider returned an invalid browser URL.', RETRY);
          await openExternal(url.href);
        }
        broadcastInvalidation('localMcpConfig');
        return ok(started);
      },
    ),

    'localMcp.rotateOAuthCallbackPort': guarded(
      'Failed to rotate Local MCP OAuth callback port',
      async () => {
        const rotation = await browserReturnServer.rotateLocalMcpOAuthCallbackPort();
        if (!rotation.ok) return fail('conflict', messageWithDetail(rotation), RETRY);
        broadcastInvalidation('localMcpConfig');
        return ok(rotation);
      },
    ),

    'localMcp.reconnectServer': validated(
      localMcpReconnectServerParamsSchema,
      { invalid: 'Invalid local MCP reconnect request', failed: 'Failed to start MCP reconnect session' },
      async (request) => answerSession(await reconnectService.createReconnectSession(request)),
    ),

    'localMcp.helpWithCredential': validated(
      localMcpCredentialHelpParamsSchema,
      {
        invalid: 'Invalid local MCP credential help request',
        failed: 'Failed to start MCP credential help session',
      },
      async (request) => answerSession(await reconnectService.createCredentialHelpSession(request)),
    ),
  };
}
