/*
 * Gives the rest of the app a single entry to MCP credentials, and hands the work to a store, a
 * sign-in helper and a token refresher. All three share one store instance, so a token saved by
 * one is found by the others.
 */
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import {
  type CredentialLookup,
  credentialVersionPart,
} from '@ostral/shared/local-mcp/credentials/credential-record';
import type { CustomMcpTarget } from '@ostral/shared/local-mcp/credentials/credential-reference';
import type { LocalMcpOAuthCredentialProvider, OAuthServer } from '../oauth/oauth-provider';
import { OAuthRefresher, type RefreshFailure } from '../oauth/oauth-refresher';
import {
  type OAuthCompletion,
  OAuthSignIn,
  type OAuthStart,
  type OAuthStartInput,
} from '../oauth/oauth-sign-in';
import { CustomMcpCredentialStore, type CustomMcpOAuthCredentialRecord } from './credential-store';
import { type ResolveConfigInput, type ResolveConfigResult, resolveConfig } from './resolve-config';

/** The one owner of the secrets of the user's MCP servers, and of signing in to them. */
export class LocalMcpCredentialService {
  private readonly store: CustomMcpCredentialStore;
  private readonly signIn: OAuthSignIn;
  private readonly refresher: OAuthRefresher;

  /**
   * `manager` is a function, so the credential manager is not fetched here but when the store
   * needs it. Both defaults can be replaced, for example with a fixed clock.
   */
  constructor({ manager = getCredentialManager, now = () => Date.now() } = {}) {
    this.store = new CustomMcpCredentialStore(manager);
    this.signIn = new OAuthSignIn(this.store);
    // The refresher takes the sign-in helper, which therefore has to be built first.
    this.refresher = new OAuthRefresher(this.store, this.signIn, now);
  }

  async storePendingCredentials(credentials: readonly CredentialLookup[]): Promise<void> {
    // One at a time and in order: if two name the same slot, the later one stays. A failure stops
    // the loop and leaves the earlier ones stored.
    for (const pending of credentials) await this.store.storeCredential(pending);
  }

  deleteCredentialsForTarget(target: CustomMcpTarget): Promise<{ deletedCount: number }> {
    return this.store.deleteCredentialsForTarget(target);
  }

  listSecretValues(target: CustomMcpTarget): Promise<string[]> {
    return this.store.listSecretValues(target);
  }

  resolveConfig(input: ResolveConfigInput): Promise<ResolveConfigResult> {
    // This calls the imported function of the same name, not the method itself.
    return resolveConfig({ store: this.store, refresher: this.refresher }, input);
  }

  createOAuthProviderForServer(server: OAuthServer): Promise<LocalMcpOAuthCredentialProvider> {
    return this.signIn.createProvider(server);
  }

  startCustomMcpOAuth(input: OAuthStartInput): Promise<OAuthStart> {
    return this.signIn.start(input);
  }

  completePendingCustomMcpOAuthReturn(returnUrl: string): Promise<OAuthCompletion> {
    return this.signIn.complete(returnUrl);
  }

  listCustomMcpOAuthCredentials(): Promise<CustomMcpOAuthCredentialRecord[]> {
    return this.store.listOAuthCredentials();
  }

  async refreshCustomMcpOAuthCredential(
    record: CustomMcpOAuthCredentialRecord,
    serverUrl: string,
  ): Promise<{ ok: true; refreshed: boolean } | RefreshFailure> {
    const outcome = await this.refresher.refresh(record.target, record, serverUrl);
    if (!outcome.ok) return outcome;
    // A successful refresh may hand back the record it was given. Only a differing version part
    // counts as `refreshed`.
    return { ok: true, refreshed: credentialVersionPart(outcome.lookup) !== credentialVersionPart(record) };
  }
}
