/*
 * Answers the requests that the browser sends to the loopback listeners. A path is matched to a
 * health check, an OAuth return or a sign-in, and each handler yields a plain reply object that
 * the listener writes out. OAuth returns are first offered to the local MCP credential service,
 * and what it does not recognise becomes a plain return to the application.
 */
import type { RequestListener } from 'node:http';
import { mainLog } from '@ostral/shared/logging/logger';
import { type DeepLinkDeps, handleDeepLinkTarget } from '../deep-links/handle-deep-link';
import { type DeepLinkTarget, parseAuthCallback } from '../deep-links/parse-deep-link';
import { buildCustomMcpOAuthReturnHtml } from './return-page';

type McpScope = 'global' | 'workspace';

/** The local MCP services, as far as they finish an authorisation. */
export interface McpOAuthReturns {
  credentialService: {
    completePendingCustomMcpOAuthReturn(url: string): Promise<
      | {
          ok: true;
          target: { workspaceId: string; scope: McpScope; serverKey: string };
          credentialVersion?: string;
        }
      | { ok: false; error: string; message: string }
    >;
  };
  statusService: {
    clear(): void;
    recordOAuthCompletion(server: {
      workspaceId: string;
      scope: McpScope;
      key: string;
      credentialVersion?: string;
    }): unknown;
  };
}

export interface ReturnRouteDeps extends DeepLinkDeps {
  /** Without it, every return to an OAuth path is a plain return to the application. */
  localMcp?: McpOAuthReturns;
  broadcastInvalidation(resource: string): void;
}

interface Reply {
  status: number;
  headers?: Record<string, string>;
  body?: string;
}

/**
 * Matched exactly, so "/callback/" with a trailing slash gets a 404.
 */
const OAUTH_RETURN_PATHS = new Set(['/callback', '/return', '/oauth/callback']);

function text(status: number, body: string): Reply {
  return { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body };
}

function page(status: number, message: string): Reply {
  return {
    status,
    headers: { 'Content-Type': 'text/html; charset=utf-8' },
    body: buildCustomMcpOAuthReturnHtml(message),
  };
}

async function handleTarget(target: DeepLinkTarget, deps: DeepLinkDeps): Promise<Reply> {
  const result = await handleDeepLinkTarget(target, deps);
  // A 204 leaves the browser on the page it was showing, and the header permits a page from
  // another origin to load this address as a resource.
  return result.success
    ? { status: 204, headers: { 'Cross-Origin-Resource-Policy': 'cross-origin' } }
    : text(409, result.error);
}

async function handleCustomMcpOAuthReturn(url: URL, deps: ReturnRouteDeps): Promise<Reply> {
  const returnToApp = () => handleTarget({ kind: 'app-return' }, deps);
  if (!deps.localMcp) return returnToApp();
  const { credentialService, statusService } = deps.localMcp;

  const completion = await credentialService.completePendingCustomMcpOAuthReturn(url.href);
  if (!completion.ok) {
    const { error, message } = completion;
    // This code means that no pending authorisation matched, which is no failure: the visit is
    // treated as a plain return. Any other error is logged and shown to the user.
    if (error === 'not_custom_mcp_oauth') return returnToApp();
    mainLog.warn('[BrowserReturn] Custom MCP OAuth return failed', { error, message });
    return page(400, message);
  }
  const { workspaceId, scope, serverKey } = completion.target;
  mainLog.info('[BrowserReturn] Completed Custom MCP OAuth return', { workspaceId, scope, serverKey });
  statusService.clear();
  await statusService.recordOAuthCompletion({
    workspaceId,
    scope,
    key: serverKey,
    credentialVersion: completion.credentialVersion,
  });
  // The reply is dropped on purpose of the page below: the authorisation is already recorded, so
  // the browser is told of success even if the application could not be brought forward.
  await returnToApp();
  // Sent after the completion is recorded, so that whoever reloads on it finds the new state.
  deps.broadcastInvalidation('localMcpConfig');
  return page(200, 'Custom MCP connected. You can close this tab and return to Ostral.');
}

async function route(path: string, port: number, deps: ReturnRouteDeps): Promise<Reply> {
  // The request carries only a path, and the credential service is later given the full address,
  // so the base needs the port of the listener that was reached.
  const url = new URL(path, `http://localhost:${port}`);
  // The loopback probe accepts exactly this status as a sign of life.
  if (url.pathname === '/health') return { status: 204 };
  if (OAUTH_RETURN_PATHS.has(url.pathname)) return handleCustomMcpOAuthReturn(url, deps);
  // False for another path and empty for a callback that cannot be parsed; both end in the 404.
  const signIn = url.pathname === '/auth/callback' && parseAuthCallback(url);
  return signIn ? handleTarget(signIn, deps) : text(404, 'Not found');
}

/** Both listeners answer the same routes, whatever the method. */
export function createReturnListener(port: number, deps: ReturnRouteDeps): RequestListener {
  return async (request, response) => {
    // A rejection anywhere in the routing, including an address that cannot be parsed, becomes a
    // 500, so the browser is not left waiting.
    const { status, headers, body } = await route(request.url ?? '/', port, deps).catch((error) => {
      mainLog.error('[BrowserReturn] Failed to handle bridge request:', error);
      return text(500, 'Browser return failed');
    });
    // Route headers are spread last and would win over no-store if one of them set it.
    response.writeHead(status, { 'Cache-Control': 'no-store', ...headers }).end(body);
  };
}
