import { randomBytes } from 'node:crypto';
import {
  type AuthResult,
  auth,
  type OAuthClientProvider,
  type OAuthDiscoveryState,
  refreshAuthorization,
} from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthClientMetadata,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { getOstralAppOAuthReturnUrl } from '@ostral/shared/auth/return-ports';
import {
  type CustomMcpCredential,
  credentialVersionPart,
} from '@ostral/shared/local-mcp/credentials/credential-record';
import {
  type CustomMcpCredentialId,
  type CustomMcpTarget,
  customMcpCredentialId,
  OAUTH_SLOT,
} from '@ostral/shared/local-mcp/credentials/credential-reference';
import {
  oauthCredentialToTokens,
  storedCredentialFromTokens,
} from '@ostral/shared/local-mcp/credentials/oauth-tokens';
import type { CustomMcpCredentialStore } from '../credentials/credential-store';
import type { PendingOAuthFlows } from './pending-flows';

const OAUTH_REQUEST_TIMEOUT_MS = 15_000;

/** A turn waits for a refresh, so a silent authorization server must not hold it for good. */
export const fetchFn: FetchLike = (url, init) =>
  fetch(url, { ...init, signal: AbortSignal.timeout(OAUTH_REQUEST_TIMEOUT_MS) });

export interface OAuthServer {
  target: CustomMcpTarget;
  serverUrl: string;
  /** When given, a sign-in finishes only if the entry still has it. */
  configFingerprint?: string;
}

/**
 * What the MCP library's OAuth driver reads and writes, for one server and one use. Nothing reaches the store
 * before there are tokens, so an abandoned sign-in leaves nothing behind.
 */
export class LocalMcpOAuthCredentialProvider implements OAuthClientProvider {
  /** The page that the driver last asked the user to open. Opening it is left to the caller. */
  authorizationUrl: string | undefined;
  private readonly id: CustomMcpCredentialId;
  private stored: CustomMcpCredential | undefined;
  private client: OAuthClientInformationMixed | undefined;
  private discovery: OAuthDiscoveryState | undefined;
  private verifier: string | undefined;
  private lastState: string | undefined;

  constructor(
    readonly server: OAuthServer,
    private readonly initial: CustomMcpCredential | undefined,
    private readonly store: CustomMcpCredentialStore,
    private readonly flows: PendingOAuthFlows<LocalMcpOAuthCredentialProvider>,
  ) {
    this.id = customMcpCredentialId(server.target, OAUTH_SLOT, 'oauth');
    this.stored = initial;
    this.discovery = initial?.oauthDiscoveryState;
    this.client =
      initial?.oauthClientInformation ??
      (initial?.clientId ? { client_id: initial.clientId, client_secret: initial.clientSecret } : undefined);
  }

  get redirectUrl(): string {
    return getOstralAppOAuthReturnUrl();
  }

  get clientMetadata(): OAuthClientMetadata {
    return {
      redirect_uris: [this.redirectUrl],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
      client_name: 'Ostral',
    };
  }

  get credentialVersion(): string | undefined {
    return this.stored && credentialVersionPart({ id: this.id, credential: this.stored });
  }

  /** Runs the driver: with a code to finish a sign-in, without one to renew the tokens or start a sign-in. */
  authorize(options: Omit<Parameters<typeof auth>[1], 'serverUrl' | 'fetchFn'> = {}): Promise<AuthResult> {
    return auth(this, { ...options, serverUrl: this.server.serverUrl, fetchFn });
  }

  /** Some authorization servers refuse a refresh that names the resource. The driver may have dropped the tokens then. */
  async refreshTokensWithoutResource(): Promise<boolean> {
    const { client, discovery, stored = this.initial } = this;
    if (!stored?.refreshToken || !client || !discovery?.authorizationServerUrl) return false;
    const tokens = await refreshAuthorization(discovery.authorizationServerUrl, {
      metadata: discovery.authorizationServerMetadata,
      clientInformation: client,
      refreshToken: stored.refreshToken,
      fetchFn,
    });
    this.stored = stored;
    await this.saveTokens(tokens);
    return true;
  }

  clearPendingAuthorization(): void {
    if (this.lastState) this.flows.delete(this.lastState);
    this.authorizationUrl = undefined;
  }

  state(): string {
    this.lastState = randomBytes(32).toString('hex');
    return this.lastState;
  }

  redirectToAuthorization(url: URL): void {
    this.authorizationUrl = url.href;
    const state = url.searchParams.get('state') ?? this.lastState;
    if (state) this.flows.register(state, this);
  }

  /**
   * A vendor refuses a sign-in that returns to an address which it was not told of, as after a change of port. So the
   * driver registers anew, unless it can still renew the tokens.
   */
  clientInformation(): OAuthClientInformationMixed | undefined {
    const { client, stored, redirectUrl } = this;
    const isOutdated = client && 'redirect_uris' in client && !client.redirect_uris.includes(redirectUrl);
    return isOutdated && !stored?.refreshToken ? undefined : client;
  }

  saveClientInformation(client: OAuthClientInformationMixed): Promise<void> {
    this.client = client;
    return this.persist();
  }

  discoveryState(): OAuthDiscoveryState | undefined {
    return this.discovery;
  }

  saveDiscoveryState(discovery: OAuthDiscoveryState): Promise<void> {
    this.discovery = discovery;
    return this.persist();
  }

  tokens(): OAuthTokens | undefined {
    return oauthCredentialToTokens(this.stored);
  }

  saveTokens(tokens: OAuthTokens): Promise<void> {
    this.stored = storedCredentialFromTokens(tokens, this.stored);
    return this.persist();
  }

  codeVerifier(): string {
    if (!this.verifier) throw new Error('No OAuth code verifier captured for local MCP auth.');
    return this.verifier;
  }

  saveCodeVerifier(verifier: string): void {
    this.verifier = verifier;
  }

  async invalidateCredentials(scope: 'all' | 'client' | 'tokens' | 'verifier' | 'discovery'): Promise<void> {
    if (scope === 'verifier') {
      this.verifier = undefined;
      return;
    }
    if (scope === 'discovery') this.discovery = undefined;
    // The server has forgotten this client, so a sign-in under its id could never succeed.
    if (scope === 'client' || scope === 'all') this.client = undefined;
    if (scope === 'discovery' || scope === 'client') return this.persist();
    this.stored = undefined;
    await this.store.deleteCredential(this.id);
  }

  private async persist(): Promise<void> {
    if (!this.stored) return;
    this.stored = {
      ...this.stored,
      clientId: this.client?.client_id,
      clientSecret: this.client?.client_secret,
      oauthClientInformation: this.client,
      oauthDiscoveryState: this.discovery,
      serverOrigin: new URL(this.server.serverUrl).origin,
    };
    await this.store.storeCredential({ id: this.id, credential: this.stored });
  }
}
