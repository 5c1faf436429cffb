/*
 * Supplies a usable access token for a stored OAuth connection. It answers from the store when it
 * can, and otherwise starts a refresh or joins the one already running for the same slug. The
 * refresh saves its tokens before it hands out the new access token, and a failed one resolves to
 * a null token instead of rejecting. A new sign-in may change the store while the provider is
 * answering, so the refresh looks at the store again before it writes or deletes.
 */
import { type Attributes, type Span, trace } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getCredentialManager, TOKEN_EXPIRY_BUFFER_MS } from '../credentials/manager';
import type { LlmOAuthCredentials } from '../credentials/types';
import { debug } from '../logging/debug';
import { refreshClaudeToken } from './claude-token-endpoint';

export interface LlmTokenRefreshResult {
  accessToken: string | null;
  /** Present when the user has to sign in again. */
  migrationRequired?: { reason: 'legacy_token'; message: string };
}

interface TokenOptions {
  forceRefresh?: boolean;
  /** When the refresh fails, answer with the stored token if it is still good, and keep the credentials. */
  fallbackToCachedOnRefreshFailure?: boolean;
}

/**
 * Searched for in the error text of the token endpoint. Other failures, such as a timeout or a
 * status 500, do not prove the refresh token bad and must not cost the user the credentials.
 */
const REJECTED_REFRESH_TOKEN = /invalid_grant|Refresh token not found or invalid|invalid_refresh_token/;

/** Refresh tokens serve once, so the callers of one connection share a refresh. */
const refreshInProgress = new Map<string, Promise<LlmTokenRefreshResult>>();

/**
 * Ends the span on failure as well, since finally runs for either outcome, and lets the rejection
 * pass on to the caller.
 */
function traced<Result>(
  name: string,
  attributes: Attributes,
  work: (span: Span) => Promise<Result>,
): Promise<Result> {
  return trace
    .getTracer('ostral-shared')
    .startActiveSpan(name, { attributes }, (span) => work(span).finally(() => span.end()));
}

/** A token without an expiry is used until the provider rejects it. */
function isTokenExpired(expiresAt: number | undefined): boolean {
  // The buffer makes a token count as expired early, so that it does not run out while it is being
  // used.
  return expiresAt !== undefined && Date.now() + TOKEN_EXPIRY_BUFFER_MS >= expiresAt;
}

function shouldRefreshStoredClaudeOAuthToken(
  { expiresAt, refreshToken }: LlmOAuthCredentials,
  options: TokenOptions,
): boolean {
  // With a refresh token but no known expiry a refresh is due on each call. Without a refresh
  // token the access token is used as it stands.
  return Boolean(
    options.forceRefresh || isTokenExpired(expiresAt) || (expiresAt === undefined && refreshToken),
  );
}

/** The token that a new sign-in has stored while the provider was answering, or nothing when that was deleted. */
async function findReplacement(
  slug: string,
  refreshToken: string,
): Promise<LlmTokenRefreshResult | undefined> {
  // The refresh token serves as the version of the credentials. If it is still the one that was
  // sent, nobody has signed in since and the caller may write or delete.
  const stored = await getCredentialManager().getLlmOAuth(slug);
  return stored?.refreshToken === refreshToken ? undefined : { accessToken: stored?.accessToken || null };
}

function performTokenRefresh(
  slug: string,
  refreshToken: string,
  clearIncompatibleCredentials: boolean,
): Promise<LlmTokenRefreshResult> {
  const manager = getCredentialManager();
  return traced('oauth.refreshToken', { 'oauth.connection_slug': slug }, async (span) => {
    try {
      const tokens = await refreshClaudeToken(refreshToken);
      // Has to come before the write, or tokens of the previous account would overwrite those of
      // the new one.
      const replacement = await findReplacement(slug, refreshToken);
      if (replacement) return replacement;
      await manager.setLlmOAuth(slug, tokens);
      span.setAttributes({
        'oauth.refresh.result': 'success',
        'oauth.refresh.expires_at': tokens.expiresAt ? new Date(tokens.expiresAt).toISOString() : 'never',
        'oauth.refresh.has_refresh_token': Boolean(tokens.refreshToken),
      });
      return { accessToken: tokens.accessToken };
    } catch (error) {
      const message = toErrorMessage(error);
      debug('[auth] Token refresh failed:', message);
      span.setAttributes({ 'oauth.refresh.result': 'failed', 'oauth.refresh.error': message });
      // Leaves before anything is deleted, so a failure that may pass can be followed by another
      // attempt with the same refresh token.
      if (!REJECTED_REFRESH_TOKEN.test(message)) return { accessToken: null };
      // The rejection may concern a token that a new sign-in has already replaced, and deleting
      // now would throw the new one away.
      const replacement = await findReplacement(slug, refreshToken);
      if (replacement) return replacement;

      span.setAttribute('oauth.refresh.credentials_cleared', clearIncompatibleCredentials);
      if (!clearIncompatibleCredentials) {
        span.setAttribute('oauth.refresh.credentials_preserved', true);
        return { accessToken: null };
      }
      // A failed deletion is only logged, because the user has to sign in again either way and
      // that result must still get through.
      await manager
        .deleteLlmCredentials(slug)
        .catch((cause) => debug('[auth] Could not delete the rejected tokens:', cause));
      return {
        accessToken: null,
        migrationRequired: {
          reason: 'legacy_token',
          message: 'Your Claude authentication needs to be refreshed. Please sign in again.',
        },
      };
    }
  });
}

/** The access token of an OAuth connection, refreshed first when it is about to expire. */
export function getValidClaudeOAuthToken(
  slug: string,
  options: TokenOptions = {},
): Promise<LlmTokenRefreshResult> {
  const attributes = { 'oauth.connection_slug': slug, 'oauth.force_refresh': options.forceRefresh ?? false };
  return traced('oauth.resolveToken', attributes, async (span) => {
    const finish = (outcome: string, result: LlmTokenRefreshResult) => {
      span.setAttribute('oauth.result', outcome);
      return result;
    };
    const stored = await getCredentialManager().getLlmOAuth(slug);
    if (!stored?.accessToken) return finish('no_credentials', { accessToken: null });

    const { accessToken, refreshToken, expiresAt } = stored;
    span.setAttributes({
      'oauth.has_refresh_token': Boolean(refreshToken),
      'oauth.has_expires_at': Boolean(expiresAt),
    });
    if (expiresAt) {
      span.setAttributes({
        'oauth.expires_at': new Date(expiresAt).toISOString(),
        'oauth.time_until_expiry_ms': expiresAt - Date.now(),
      });
    }
    if (!shouldRefreshStoredClaudeOAuthToken(stored, options)) return finish('cached', { accessToken });

    // An unknown expiry counts as not expired here. With an hour left and forceRefresh set, a
    // failed refresh can still yield the stored token; once that has expired, the failure itself
    // is returned.
    const mayFallBack = Boolean(options.fallbackToCachedOnRefreshFailure) && !isTokenExpired(expiresAt);
    const giveUp = (outcome: string, result: LlmTokenRefreshResult) => {
      if (!mayFallBack) return finish(outcome, result);
      span.setAttribute('oauth.cached_fallback.enabled', true);
      return finish('refresh_failed_cached_fallback', { accessToken });
    };
    if (!refreshToken) return giveUp('no_refresh_token', { accessToken: null });

    // Nothing is awaited between this lookup and the set below, so two callers cannot both find
    // the slot empty and spend the same refresh token.
    const running = refreshInProgress.get(slug);
    const refresh =
      running ??
      performTokenRefresh(slug, refreshToken, !mayFallBack).finally(() => refreshInProgress.delete(slug));
    // A caller that joins puts the same promise back, which changes nothing. The entry goes when
    // the refresh settles, so a later call starts a new one.
    refreshInProgress.set(slug, refresh);
    const result = await refresh;
    // The caller that started the refresh has settled whether rejected credentials are deleted;
    // each one that joined still decides for itself whether to fall back.
    if (running) return (result.accessToken ? finish : giveUp)('waited_for_concurrent', result);
    return result.accessToken ? finish('refreshed', result) : giveUp('refresh_failed', result);
  });
}
