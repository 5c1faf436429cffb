import { extractWWWAuthenticateParams } from '@modelcontextprotocol/sdk/client/auth.js';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { McpServerConfig, RemoteMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { CustomMcpTarget } from '@ostral/shared/local-mcp/credentials/credential-reference';
import { type Failure, failure } from '@ostral/shared/local-mcp/failure';
import {
  deriveMcpAuthPolicy,
  findOAuthSlotConflict,
} from '@ostral/shared/local-mcp/secrets/credential-slots';
import type { CustomMcpCredentialStore } from '../credentials/credential-store';
import { readServerEntry } from '../status/read-server-entry';
import { configPathOf, findLocalMcpWorkspace } from '../workspace';
import { fetchFn, LocalMcpOAuthCredentialProvider, type OAuthServer } from './oauth-provider';
import { PendingOAuthFlows } from './pending-flows';

export interface OAuthStartInput {
  target: CustomMcpTarget;
  config: McpServerConfig;
  configFingerprint?: string;
}

type LocalMcpOAuthStartErrorCode =
  | 'unsupported_transport'
  | 'invalid_config'
  | 'not_oauth_required'
  | 'credential_store_unavailable'
  | 'authorization_url_unavailable'
  | 'authorization_failed';

export type OAuthStart =
  | { ok: true; status: 'already_authorized'; target: CustomMcpTarget }
  | { ok: true; status: 'authorization_url'; target: CustomMcpTarget; authUrl: string }
  | (Failure<LocalMcpOAuthStartErrorCode> & { detail?: string });

export type OAuthCompletion =
  | { ok: true; target: CustomMcpTarget; credentialVersion?: string }
  | Failure<
      | 'not_custom_mcp_oauth'
      | 'state_not_found'
      | 'authorization_failed'
      | 'missing_authorization_code'
      | 'stale_config'
    >;

function authorizationFailed(error: unknown, fallback: string): Failure<'authorization_failed'> {
  return failure('authorization_failed', (error instanceof Error && error.message) || fallback);
}

/** What a request says that got no answer. */
const NO_ANSWER = /^fetch failed$|aborted due to timeout/;

/** What the driver says of a server that turns away or does not know its requests, as one does that takes only a token. */
const NO_SIGN_IN = /^HTTP 4\d\d: Invalid OAuth error response|does not support dynamic client registration/;

function startFailed(
  error: unknown,
  { url, authType }: RemoteMcpServerConfig,
): Failure<'authorization_failed'> {
  const { host } = new URL(url);
  const text = toErrorMessage(error);
  if (NO_ANSWER.test(text))
    return failure(
      'authorization_failed',
      `Could not reach ${host}. Check your internet connection and try again.`,
    );
  if (!NO_SIGN_IN.test(text)) return authorizationFailed(error, 'Custom MCP OAuth start failed.');
  // The two exclude each other, and an added URL that asks for a sign-in declares one.
  const place = authType ? '"headers", in place of its "authType",' : '"headers"';
  return failure(
    'authorization_failed',
    `${host} offers no browser sign-in to Ostral. If it takes a token, add that to the server's ${place} in mcp.json.`,
  );
}

/**
 * As it refuses a request, a server may say where its sign-in is described and which permissions that must ask for.
 * Most can be signed in to without that.
 */
async function readChallenge({ type, url, headers }: RemoteMcpServerConfig) {
  const response = await fetchFn(url, {
    headers: {
      ...headers,
      Accept: 'application/json, text/event-stream',
      'Content-Type': 'application/json',
    },
    ...(type === 'http' && { method: 'POST', body: '{"jsonrpc":"2.0","id":1,"method":"ping"}' }),
  });
  await response.body?.cancel();
  return extractWWWAuthenticateParams(response);
}

function pendingOAuthFlowStillMatches({ target, configFingerprint }: OAuthServer): boolean {
  if (!configFingerprint) return true;
  const workspace = findLocalMcpWorkspace(target.workspaceId);
  if (!workspace) return false;
  const entry = readServerEntry(configPathOf(workspace, target.scope).path, target.serverKey);
  return entry.ok && entry.configFingerprint === configFingerprint;
}

/** Starts a browser sign-in to a hosted server, and finishes it when the browser returns. */
export class OAuthSignIn {
  private readonly flows = new PendingOAuthFlows<LocalMcpOAuthCredentialProvider>();

  constructor(private readonly store: CustomMcpCredentialStore) {}

  async createProvider(server: OAuthServer): Promise<LocalMcpOAuthCredentialProvider> {
    const found = await this.store.lookupOAuthCredential(server.target, server.serverUrl);
    return new LocalMcpOAuthCredentialProvider(
      server,
      found.ok ? found.lookup?.credential : undefined,
      this.store,
      this.flows,
    );
  }

  async start({ target, config, configFingerprint }: OAuthStartInput): Promise<OAuthStart> {
    if (config.type === 'stdio')
      return failure(
        'unsupported_transport',
        'Custom MCP OAuth is only supported for hosted HTTP/SSE servers.',
      );
    const conflict = findOAuthSlotConflict(config);
    if (conflict) return failure('invalid_config', conflict);
    // An entry that declares nothing may name a server that asks for it.
    if (!['oauth', 'unknown'].includes(deriveMcpAuthPolicy(config)))
      return failure('not_oauth_required', 'This Custom MCP config does not declare OAuth authentication.');
    const issue = await this.store.credentialStoreIssue();
    if (issue) return issue;

    const provider = await this.createProvider({ target, serverUrl: config.url, configFingerprint });
    try {
      const challenge = await readChallenge(config).catch(() => undefined);
      const { resourceMetadataUrl, scope } = challenge ?? {};
      if ((await provider.authorize({ resourceMetadataUrl, scope })) === 'AUTHORIZED')
        return { ok: true, status: 'already_authorized', target };
    } catch (error) {
      if (!provider.authorizationUrl) return startFailed(error, config);
    }
    return provider.authorizationUrl
      ? { ok: true, status: 'authorization_url', target, authUrl: provider.authorizationUrl }
      : failure('authorization_url_unavailable', 'OAuth start did not produce an authorization URL.');
  }

  async complete(returnUrl: string): Promise<OAuthCompletion> {
    const query = new URL(returnUrl).searchParams;
    const [state, code, refusal] = ['state', 'code', 'error'].map((name) => query.get(name)?.trim());
    if (!state && !code && !refusal)
      return failure('not_custom_mcp_oauth', 'No Custom MCP OAuth state was present in this return URL.');
    if (!state) return failure('state_not_found', 'Custom MCP OAuth return did not include state.');
    const provider = this.flows.find(state);
    if (!provider) return failure('state_not_found', 'No pending Custom MCP OAuth flow matched this return.');
    if (!code && !refusal)
      return failure(
        'missing_authorization_code',
        'Custom MCP OAuth return did not include an authorization code.',
      );

    // Before the exchange: a code used twice makes the driver discard the tokens that its first use gave.
    this.flows.delete(state);
    if (refusal) return failure('authorization_failed', `Custom MCP OAuth failed: ${refusal}`);
    if (!pendingOAuthFlowStillMatches(provider.server))
      return failure('stale_config', 'Custom MCP OAuth return no longer matches the installed MCP config.');
    try {
      return (await provider.authorize({ authorizationCode: code })) === 'AUTHORIZED'
        ? { ok: true, target: provider.server.target, credentialVersion: provider.credentialVersion }
        : failure('authorization_failed', 'Custom MCP OAuth did not return an authorized token set.');
    } catch (error) {
      return authorizationFailed(error, 'Custom MCP OAuth failed.');
    }
  }
}
