/*
 * Answers the settings' requests that reach out to a server or start a session about it: checking
 * it, signing in to it, moving the OAuth callback port, and asking for help with a reconnect or a
 * credential. Handlers with parameters parse them before they enter `answer`, so malformed input
 * does not come under the handler's own failure message. Inside, a service's failed outcome is
 * thrown as a Refusal. The broadcast comes after that point, so a refused request announces
 * nothing.
 */
import type { LocalMcpConnectionRpc } from '@ostral/contract/rpc/local-mcp';
import {
  localMcpCredentialHelpParamsSchema,
  localMcpReconnectServerParamsSchema,
} from '@ostral/core/local-mcp/server-records';
import type { Failure } from '@ostral/shared/local-mcp/failure';
import { answer } from '../../ipc/answer';
import type { Handlers } from '../../ipc/handlers';
import { RETRY, Refusal } from '../../ipc/refusal';
import { parseBrowserAuthUrl } from '../browser-auth-url';
import { categoryForStartOAuthError, recoveryForStartOAuthError } from '../failure-mapping';
import { LocalMcpCheckServerParams, LocalMcpStartOAuthParams } from './params';
import type { LocalMcpRpcDeps } from './rpc-deps';
import { successOrRefusal } from './success-or-refusal';

/**
 * A missing or empty detail leaves the message bare. With "Port in use" and "4100" the result is
 * "Port in use (4100)".
 */
function messageWithDetail({ message, detail }: { message: string; detail?: string }): string {
  return detail ? `${message} (${detail})` : message;
}

export function createLocalMcpConnectionRpcs({
  statusService,
  reconnectService,
  browserReturnServer,
  openExternal,
  broadcastInvalidation,
}: LocalMcpRpcDeps): Handlers<LocalMcpConnectionRpc> {
  // Shared by the two handlers that open a session. A status mismatch means that the request no
  // longer fits the server's state, so it can be retried; other errors blame the input. What
  // changed is the list of sessions, so that is announced and not the configuration.
  function startedSession(result: { ok: true; sessionId: string } | Failure<string>) {
    if (!result.ok)
      throw result.error === 'status_mismatch'
        ? new Refusal('conflict', result.message, RETRY)
        : new Refusal('input_invalid', result.message);
    broadcastInvalidation('sessions');
    return { sessionId: result.sessionId };
  }

  return {
    'localMcp.checkServer': async (params) => {
      const request = LocalMcpCheckServerParams.parse(params);
      return answer('Failed to check MCP server', 'retry', async () => {
        const { status } = successOrRefusal(await statusService.checkServer(request));
        // Reached for a bad status too: a check that finds the server unreachable is still a
        // completed check. Only a refused one skips this.
        broadcastInvalidation('localMcpConfig');
        return status;
      });
    },

    'localMcp.startOAuth': async (params) => {
      const request = LocalMcpStartOAuthParams.parse(params);
      return answer('Failed to start MCP account connection', 'retry', async () => {
        // The browser has to have somewhere to return to, so the listener comes first. If it
        // cannot be had, no sign-in is started.
        const listener = await browserReturnServer.ensureAvailable();
        if (!listener.ok) throw new Refusal('conflict', messageWithDetail(listener), RETRY);
        const started = await statusService.startOAuth(request);
        if (!started.ok)
          throw new Refusal(
            categoryForStartOAuthError(started.error),
            messageWithDetail(started),
            recoveryForStartOAuthError(started.error),
          );
        // Other successes have no page to open and go straight to the broadcast.
        if (started.status === 'authorization_url') {
          // The address comes from the provider, so it has to pass the parser before the system is
          // asked to open it. What is opened is the parsed `href`, not the text as received.
          const url = parseBrowserAuthUrl(started.authUrl);
          if (!url)
            throw new Refusal('input_invalid', 'OAuth provider returned an invalid browser URL.', RETRY);
          await openExternal(url.href);
        }
        // If opening the browser fails, this line is not reached and the caller gets a failure,
        // although the sign-in was already started.
        broadcastInvalidation('localMcpConfig');
        return started;
      });
    },

    'localMcp.rotateOAuthCallbackPort': () =>
      answer('Failed to rotate Local MCP OAuth callback port', 'retry', async () => {
        const rotation = await browserReturnServer.rotateLocalMcpOAuthCallbackPort();
        if (!rotation.ok) throw new Refusal('conflict', messageWithDetail(rotation), RETRY);
        broadcastInvalidation('localMcpConfig');
        return rotation;
      }),

    'localMcp.reconnectServer': async (params) => {
      const request = localMcpReconnectServerParamsSchema.parse(params);
      return answer('Failed to start MCP reconnect session', 'retry', async () =>
        startedSession(await reconnectService.createReconnectSession(request)),
      );
    },

    'localMcp.helpWithCredential': async (params) => {
      const request = localMcpCredentialHelpParamsSchema.parse(params);
      return answer('Failed to start MCP credential help session', 'retry', async () =>
        startedSession(await reconnectService.createCredentialHelpSession(request)),
      );
    },
  };
}
