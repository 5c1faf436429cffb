import {
  type CredentialLookup,
  credentialVersionPart,
} from '@ostral/shared/local-mcp/credentials/credential-record';
import { type CustomMcpTarget, OAUTH_SLOT } from '@ostral/shared/local-mcp/credentials/credential-reference';
import { failure } from '@ostral/shared/local-mcp/failure';
import type { CustomMcpCredentialStore } from '../credentials/credential-store';
import type { ResolveFailure } from '../credentials/resolve-failure';
import type { LocalMcpOAuthCredentialProvider } from './oauth-provider';
import type { OAuthSignIn } from './oauth-sign-in';
import { isTransientOAuthRefreshError } from './transient-refresh-error';

const CUSTOM_MCP_OAUTH_REFRESH_TRANSIENT_BACKOFF_BASE_MS = 15 * 60_000;
const CUSTOM_MCP_OAUTH_REFRESH_TRANSIENT_BACKOFF_MAX_MS = 60 * 60_000;
/** For a message or a check, which needs the token now: the network may be back a moment after a wake-up. */
const NEEDED_NOW_BACKOFF_MS = 30_000;

const MUST_REAUTHORIZE = 'Stored OAuth credential could not refresh and must be reauthorized.';
const FAILED_TRANSIENTLY = 'Stored OAuth credential refresh failed transiently.';

export interface RefreshFailure {
  ok: false;
  /** Only a new sign-in helps. */
  terminal: boolean;
  /** Nothing was tried, because of an earlier failure. */
  suppressed: boolean;
  result: ResolveFailure;
}

type RefreshOutcome = { ok: true; lookup: CredentialLookup } | RefreshFailure;

interface Suppression {
  credentialVersion: string;
  failures: number;
  failedAt: number;
  backoffMs: number;
  terminal: boolean;
}

function failed(result: ResolveFailure, terminal = true): RefreshFailure {
  return { ok: false, terminal, suppressed: false, result };
}

function expired(message: string, credentialVersion: string, authUrl?: string): ResolveFailure {
  return {
    ...failure('expired_credential', message),
    detail: OAUTH_SLOT,
    credentialVersion,
    ...(authUrl && { authUrl }),
  };
}

/** False when the server refuses, which it may do only for the resource that the driver names. */
async function renewWithResource(provider: LocalMcpOAuthCredentialProvider): Promise<boolean> {
  try {
    return (await provider.authorize()) === 'AUTHORIZED';
  } catch (error) {
    if (isTransientOAuthRefreshError(error)) throw error;
    return false;
  }
}

/** Renews OAuth tokens: one attempt at a time for each credential, and none while an earlier failure still holds. */
export class OAuthRefresher {
  private readonly inFlight = new Map<string, Promise<RefreshOutcome>>();
  private readonly suppressions = new Map<string, Suppression>();

  constructor(
    private readonly store: CustomMcpCredentialStore,
    private readonly signIn: OAuthSignIn,
    private readonly now: () => number,
  ) {}

  async refresh(
    target: CustomMcpTarget,
    lookup: CredentialLookup,
    serverUrl: string,
    { isNeededNow = false } = {},
  ): Promise<RefreshOutcome> {
    const key = JSON.stringify(lookup.id);
    const version = credentialVersionPart(lookup);
    if (this.suppressions.get(key)?.credentialVersion !== version) this.suppressions.delete(key);
    const held = this.suppressions.get(key);
    const longestBackoffMs = isNeededNow && !held?.terminal ? NEEDED_NOW_BACKOFF_MS : Infinity;
    if (held && this.now() < held.failedAt + Math.min(held.backoffMs, longestBackoffMs)) {
      const result = expired(held.terminal ? MUST_REAUTHORIZE : FAILED_TRANSIENTLY, version);
      return { ...failed(result, held.terminal), suppressed: true };
    }

    const running =
      this.inFlight.get(key) ??
      this.attempt(target, lookup, serverUrl)
        .then((outcome) => this.recordOAuthRefreshResult(key, version, outcome))
        .finally(() => this.inFlight.delete(key));
    this.inFlight.set(key, running);
    return running;
  }

  private recordOAuthRefreshResult(
    key: string,
    credentialVersion: string,
    outcome: RefreshOutcome,
  ): RefreshOutcome {
    if (outcome.ok) {
      this.suppressions.delete(key);
      return outcome;
    }
    const { terminal } = outcome;
    const failures = (this.suppressions.get(key)?.failures ?? 0) + 1;
    const backoff = Math.min(
      CUSTOM_MCP_OAUTH_REFRESH_TRANSIENT_BACKOFF_BASE_MS * 2 ** (failures - 1),
      CUSTOM_MCP_OAUTH_REFRESH_TRANSIENT_BACKOFF_MAX_MS,
    );
    this.suppressions.set(key, {
      credentialVersion,
      failures,
      failedAt: this.now(),
      backoffMs: terminal ? Infinity : backoff,
      terminal,
    });
    return outcome;
  }

  private async attempt(
    target: CustomMcpTarget,
    lookup: CredentialLookup,
    serverUrl: string,
  ): Promise<RefreshOutcome> {
    const version = credentialVersionPart(lookup);
    if (lookup.id.type !== 'custom_mcp_oauth')
      return failed(expired('Stored credential is not a Custom MCP OAuth credential.', version));
    if (!lookup.credential.refreshToken)
      return failed(expired('Stored OAuth credential is expired and must be reauthorized.', version));

    const provider = await this.signIn.createProvider({ target, serverUrl });
    // Renewed or removed since the caller read it. Its refresh token is spent, and using it would cost the sign-in.
    if (provider.credentialVersion !== version) return this.readBack(target);
    try {
      const renewed = (await renewWithResource(provider)) || (await provider.refreshTokensWithoutResource());
      if (!renewed) return failed(expired(MUST_REAUTHORIZE, version, provider.authorizationUrl));
      provider.clearPendingAuthorization();
      return await this.readBack(target);
    } catch (error) {
      const terminal = !isTransientOAuthRefreshError(error);
      return failed(
        expired(terminal ? MUST_REAUTHORIZE : FAILED_TRANSIENTLY, version, provider.authorizationUrl),
        terminal,
      );
    }
  }

  private async readBack(target: CustomMcpTarget): Promise<RefreshOutcome> {
    const found = await this.store.lookupCredential(target, OAUTH_SLOT);
    if (!found.ok) return failed(found);
    if (found.lookup) return { ok: true, lookup: found.lookup };
    return failed({
      ...failure('missing_credential', 'Stored OAuth credential was not available after refresh.'),
      detail: OAUTH_SLOT,
    });
  }
}
