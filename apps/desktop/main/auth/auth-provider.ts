import { trace } from '@opentelemetry/api';
import type { AuthStatus } from '@ostral/core/account/auth-status';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import {
  classifyRefreshResult,
  decodeJwtExpiry,
  shouldRefreshToken,
} from '@ostral/shared/auth/token-lifecycle';
import type { CredentialManager } from '@ostral/shared/credentials/manager';
import { sessionLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';

export interface LoginTokens {
  jwt: string;
  refreshToken: string;
  email: string;
}

export type CredentialResolution =
  | { type: 'resolved'; jwt: string; expiresAt: number }
  | { type: 'no_session' }
  | { type: 'session_expired' }
  | { type: 'refresh_failed'; error: string };

type AuthPresence = { type: 'active'; userEmail: string } | { type: 'inactive' };
type RefreshAttemptResult = { ok: true } | { ok: false; authError?: true; error: string };

interface ResolveOptions {
  forceRefresh?: boolean;
  /** The token the backend just refused. A forced refresh is skipped when it has been replaced since. */
  rejectedJwt?: string;
}

const INVALIDATED_RESOURCES = {
  'auth-gained': [
    'auth',
    'integrations',
    'skills',
    'llmConnections',
    'profile',
    'heartbeatSettings',
    'mobileCompanion',
  ],
  'auth-only': ['auth', 'integrations'],
  // Refetching without a sign-in could only fail.
  'auth-lost': [],
} as const;

type AuthNotifyScope = keyof typeof INVALIDATED_RESOURCES;

export interface AuthProviderDeps {
  credentialManager: Pick<CredentialManager, 'getAuth' | 'setAuth' | 'deleteAuth' | 'resetStore'>;
  backendUrl: string;
  /** Pushes the status to every window. */
  broadcastAuthChanged(status: AuthStatus): void;
  broadcastInvalidation(resource: string): void;
  /** Called when the backend ends the sign-in, so that analytics can forget the user. */
  onSessionRejected?(): void;
  /** For the test controls: true makes this one refresh act as rejected. */
  consumeInjectedRefreshFailure?(): boolean;
}

const REFRESH_BUFFER_MS = 7 * 24 * 60 * 60_000;
// Every backend call that has no good token waits for a refresh in flight, and the sign-out for its request.
const REQUEST_TIMEOUT_MS = 15_000;
/** A token comes up for renewal days before it ends, and a backend that stalls must not hold up every message. */
const GOOD_TOKEN_WAIT_MS = 1500;
const SLOW: RefreshAttemptResult = { ok: false, error: 'The refresh goes on' };

const tokenPair = z.object({ access_token: z.string().min(1), refresh_token: z.string().min(1) });

/** The user's sign-in to the backend: keeps its tokens fresh and tells the windows when it changes. */
export class AuthProvider {
  private loggedOut = false;
  /** Advances with every sign-in and sign-out, so that a late refresh reply cannot undo either. */
  private generation = 0;
  private refreshInProgress: Promise<RefreshAttemptResult> | undefined;
  private authLossWindowResetHandler: (() => void) | undefined;
  private readonly credentials: AuthProviderDeps['credentialManager'];

  constructor(private readonly deps: AuthProviderDeps) {
    this.credentials = deps.credentialManager;
  }

  setAuthLossWindowResetHandler(handler: () => void): void {
    this.authLossWindowResetHandler = handler;
  }

  /** A usable token, refreshed first when it is due. A failed refresh is a result, not an error. */
  resolveCredential(options: ResolveOptions = {}): Promise<CredentialResolution> {
    const { forceRefresh = false } = options;
    return withSpan('auth.resolveCredential', { 'auth.force_refresh': forceRefresh }, async (span) => {
      const step = startTurnSpan('auth.resolveCredential', undefined, { forceRefresh });
      const [resolution, result = resolution.type] = await this.resolve(options);
      span.setAttribute('auth.result', result);
      (resolution.type === 'refresh_failed' ? failTurnSpan : endTurnSpan)(step, { result });
      return resolution;
    });
  }

  /** Whether a sign-in is stored, even an expired one. Makes no request. */
  async getStatus(): Promise<AuthPresence> {
    const userEmail = (await this.credentials.getAuth())?.userEmail;
    return userEmail ? { type: 'active', userEmail } : { type: 'inactive' };
  }

  /** The same as `getStatus`, in the form that windows receive. */
  async getAuthStatus(): Promise<AuthStatus> {
    const presence = await this.getStatus();
    return presence.type === 'active'
      ? { authenticated: true, userEmail: presence.userEmail }
      : { authenticated: false };
  }

  /** Tells no window, so that a sign-in can finish its follow-up work first. */
  storeCredentials({ jwt, refreshToken, email }: LoginTokens): Promise<void> {
    return withSpan('auth.login', { 'user.email': email }, async () => {
      this.beginGeneration({ loggedOut: false });
      const expiresAt = decodeJwtExpiry(jwt) ?? undefined;
      await this.credentials.setAuth({ value: jwt, refreshToken, userEmail: email, expiresAt });
      const expiry = expiresAt ? new Date(expiresAt).toISOString() : 'unknown';
      sessionLog.info(`[AuthProvider] Login stored for ${email} (expires: ${expiry})`);
    });
  }

  broadcastAuthStatus(): Promise<void> {
    return this.notifyRenderer('auth-gained');
  }

  logout(): Promise<void> {
    return withSpan('auth.logout', {}, async (span) => {
      this.beginGeneration({ loggedOut: true });
      const refreshToken = (await this.credentials.getAuth())?.refreshToken;
      span.setAttribute('auth.server_logout', refreshToken ? await this.revoke(refreshToken) : 'skipped');
      await this.credentials.deleteAuth();
      sessionLog.info('[AuthProvider] Logged out, cleared auth credential');
      await this.notifyRenderer('auth-lost');
    });
  }

  /** Clears every secret without a server call: this is the way out of a credential file that does not open. */
  resetCredentialStore(): Promise<void> {
    return withSpan('auth.resetCredentialStore', {}, async () => {
      this.beginGeneration({ loggedOut: true });
      await this.credentials.resetStore();
      sessionLog.info('[AuthProvider] Reset local credential store');
      await this.notifyRenderer('auth-lost');
    });
  }

  async expireCredentialForTest(): Promise<boolean> {
    const stored = await this.credentials.getAuth();
    if (stored) await this.credentials.setAuth({ ...stored, expiresAt: Date.now() - 60_000 });
    return stored !== null;
  }

  /** Never fails. */
  async notifyRenderer(scope: AuthNotifyScope = 'auth-only'): Promise<void> {
    try {
      const status = await this.getAuthStatus();
      const resources = INVALIDATED_RESOURCES[scope];
      if (scope === 'auth-lost') this.authLossWindowResetHandler?.();
      sessionLog.info(`[AuthProvider] notifyRenderer scope=${scope}, resources=${resources.join(',')}`);
      this.deps.broadcastAuthChanged(status);
      for (const resource of resources) this.deps.broadcastInvalidation(resource);
    } catch (error) {
      sessionLog.warn('[AuthProvider] Failed to notify renderer: ', error);
    }
  }

  private beginGeneration({ loggedOut }: { loggedOut: boolean }): void {
    this.loggedOut = loggedOut;
    this.generation += 1;
  }

  /** The resolution, with a finer name for the trace where its type does not say enough. */
  private async resolve({
    forceRefresh = false,
    rejectedJwt,
  }: ResolveOptions): Promise<[CredentialResolution, string?]> {
    const stored = await this.credentials.getAuth();
    if (!stored) return [{ type: 'no_session' }];

    const { value: jwt, expiresAt = 0 } = stored;
    const now = Date.now();
    const forced = forceRefresh && (rejectedJwt === undefined || rejectedJwt === jwt);
    if (!shouldRefreshToken(expiresAt, now, forced, REFRESH_BUFFER_MS)) {
      return [{ type: 'resolved', jwt, expiresAt }, 'resolved_cached'];
    }

    trace.getActiveSpan()?.setAttribute('auth.time_until_expiry_ms', expiresAt - now);
    sessionLog.info(
      `[AuthProvider] JWT ${expiresAt > now ? 'approaching expiry' : 'expired'}, attempting refresh`,
    );
    const refreshing = this.attemptRefreshWithMutex(stored.refreshToken);
    const isGood = !forced && expiresAt > now;
    const refresh = (isGood ? await withDeadline(refreshing, GOOD_TOKEN_WAIT_MS) : await refreshing) ?? SLOW;
    if (!refresh.ok && refresh.authError) return [{ type: 'session_expired' }];

    // Read again: the user may have signed out, or in as someone else, while the refresh ran.
    const current = await this.credentials.getAuth();
    if (!current) return [{ type: 'no_session' }];
    if (refresh.ok || current.value !== jwt) {
      return [
        { type: 'resolved', jwt: current.value, expiresAt: current.expiresAt ?? 0 },
        'resolved_refreshed',
      ];
    }
    if (expiresAt <= now) return [{ type: 'refresh_failed', error: refresh.error || 'Token refresh failed' }];
    sessionLog.info('[AuthProvider] Refresh failed but JWT still valid, using existing token');
    return [{ type: 'resolved', jwt, expiresAt }, 'resolved_stale'];
  }

  private attemptRefreshWithMutex(refreshToken: string | undefined): Promise<RefreshAttemptResult> {
    this.refreshInProgress ??= withSpan('auth.refresh', {}, async (span) => {
      const result = await this.attemptRefresh(refreshToken).catch((error): RefreshAttemptResult => {
        sessionLog.error(`[AuthProvider] Token refresh error: ${toErrorMessage(error)}`);
        return { ok: false, error: toErrorMessage(error) };
      });
      const failure = !result.ok && result.authError ? 'auth_expired' : 'network_error';
      span.setAttribute('auth.refresh.result', result.ok ? 'success' : failure);
      return result;
    }).finally(() => {
      this.refreshInProgress = undefined;
    });
    return this.refreshInProgress;
  }

  private async attemptRefresh(refreshToken: string | undefined): Promise<RefreshAttemptResult> {
    if (!refreshToken) return { ok: false, error: 'No refresh token available' };
    const { generation } = this;
    const superseded = () => this.loggedOut || generation !== this.generation;
    if (this.deps.consumeInjectedRefreshFailure?.())
      return this.endSession('Injected E2E refresh failure', superseded());

    const response = await this.postRefreshToken('/auth/refresh', refreshToken);
    const { status } = response;
    trace.getActiveSpan()?.setAttribute('auth.refresh.status_code', status);
    if (!response.ok) {
      const body = await response.text().catch(() => '');
      sessionLog.warn(`[AuthProvider] Token refresh failed: ${status} ${body}`);
      if (classifyRefreshResult(status) === 'auth_expired')
        return this.endSession(`Refresh rejected: ${status}`, superseded());
      return { ok: false, error: `Refresh failed: ${status} ${body}` };
    }

    const tokens = tokenPair.safeParse(await response.json().catch(() => undefined)).data;
    if (!tokens) throw new Error('Refresh response missing tokens');
    const previous = await this.credentials.getAuth();
    if (superseded()) {
      sessionLog.info('[AuthProvider] Discarding refresh result — logout in progress');
      return { ok: false, error: 'Logged out during refresh' };
    }
    await this.credentials.setAuth({
      value: tokens.access_token,
      refreshToken: tokens.refresh_token,
      userEmail: previous?.userEmail,
      expiresAt: decodeJwtExpiry(tokens.access_token) ?? undefined,
    });
    sessionLog.info('[AuthProvider] Token refresh successful');
    await this.notifyRenderer('auth-only');
    return { ok: true };
  }

  private async endSession(error: string, superseded: boolean): Promise<RefreshAttemptResult> {
    sessionLog.info('[AuthProvider] Refresh token rejected, deleting auth credential');
    if (!superseded) {
      await this.credentials.deleteAuth();
      this.deps.onSessionRejected?.();
      await this.notifyRenderer('auth-lost');
    }
    return { ok: false, authError: true, error };
  }

  private async revoke(refreshToken: string): Promise<'success' | 'failed'> {
    try {
      await this.postRefreshToken('/auth/logout', refreshToken);
      sessionLog.info('[AuthProvider] Server-side logout successful');
      return 'success';
    } catch (error) {
      sessionLog.warn(
        `[AuthProvider] Server-side logout failed (proceeding with local cleanup): ${toErrorMessage(error)}`,
      );
      return 'failed';
    }
  }

  private postRefreshToken(path: string, refreshToken: string): Promise<Response> {
    return fetch(this.deps.backendUrl + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ refresh_token: refreshToken }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
  }
}
