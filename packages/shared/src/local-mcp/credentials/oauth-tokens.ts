/*
 * Converts between the stored credential record and the token set of the MCP SDK, and judges how
 * fresh a record is. The store keeps an absolute expiry in milliseconds while the SDK counts the
 * seconds left, so both directions depend on the current time. The checks at the end separate a
 * token that has expired from one that is merely due for an early refresh.
 */
import type { OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js';
import { isRecord } from '@ostral/core/json/is-record';
import { TOKEN_EXPIRY_BUFFER_MS } from '../../credentials/manager';
import type { CredentialLookup, CustomMcpCredential } from './credential-record';

/** A turn keeps the token that it began with, so what is left of it should outlast a long one. */
const CUSTOM_MCP_OAUTH_REFRESH_WINDOW_MS = 30 * 60_000;

export function oauthCredentialToTokens(
  credential: CustomMcpCredential | undefined,
): OAuthTokens | undefined {
  if (!credential?.value.trim()) return undefined;
  const { value, tokenType, refreshToken, scope, idToken, expiresAt, issuer } = credential;
  // With a refresh token, an unknown expiry is reported as zero seconds left, in line with
  // `isExpiredCredential`; without one it stays unknown.
  const unknownLifetime = refreshToken ? 0 : undefined;
  return {
    access_token: value,
    token_type: tokenType ?? 'Bearer',
    refresh_token: refreshToken,
    scope,
    id_token: idToken,
    expires_in:
      expiresAt === undefined ? unknownLifetime : Math.max(0, Math.floor((expiresAt - Date.now()) / 1000)),
    issuer,
  };
}

function decodeBase64UrlJson(text = ''): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(Buffer.from(text, 'base64url').toString());
    return isRecord(value) ? value : {};
  } catch {
    // A missing or unreadable token yields no claims, so a bad id token never blocks storing the
    // access token.
    return {};
  }
}

/** For display only: the signature is not checked. */
function identityFromIdToken(idToken: string | undefined): { userEmail?: string; username?: string } {
  const { email, preferred_username, name, sub } = decodeBase64UrlJson(idToken?.split('.')[1]);
  const firstText = (...claims: unknown[]) => claims.find((claim) => typeof claim === 'string');
  return { userEmail: firstText(email), username: firstText(preferred_username, name, sub) };
}

/** What the new tokens leave out is kept, except the expiry, which belonged to the old access token. */
export function storedCredentialFromTokens(
  tokens: OAuthTokens,
  existing?: CustomMcpCredential,
): CustomMcpCredential {
  const idToken = tokens.id_token ?? existing?.idToken;
  // The defaults apply when a claim is absent, so the known email and name survive an id token
  // that lacks them.
  const { userEmail = existing?.userEmail, username = existing?.username } = identityFromIdToken(idToken);
  return {
    ...existing,
    value: tokens.access_token,
    refreshToken: tokens.refresh_token ?? existing?.refreshToken,
    expiresAt: tokens.expires_in === undefined ? undefined : Date.now() + tokens.expires_in * 1000,
    tokenType: tokens.token_type,
    scope: tokens.scope ?? existing?.scope,
    issuer: tokens.issuer ?? existing?.issuer,
    idToken,
    userEmail,
    username,
    source: 'native',
  };
}

/** After an entry's URL was edited, the tokens under its key may belong to another server. */
export function wasIssuedFor({ serverOrigin }: CustomMcpCredential, serverUrl: string): boolean {
  // Only scheme, host and port count, so a changed path still matches. A record without an origin
  // matches no server.
  return serverOrigin === new URL(serverUrl).origin;
}

export function isExpiredCredential({ expiresAt, refreshToken }: CustomMcpCredential): boolean {
  // Without an expiry, a record counts as expired only if it can be refreshed; a plain key without
  // either stays usable.
  return expiresAt === undefined ? Boolean(refreshToken) : Date.now() > expiresAt - TOKEN_EXPIRY_BUFFER_MS;
}

export function isExpiredWithoutRefresh({ id, credential }: CredentialLookup): boolean {
  // A refresh token helps only an OAuth record; on any other type it does not count.
  return isExpiredCredential(credential) && (id.type !== 'custom_mcp_oauth' || !credential.refreshToken);
}

export function isCustomMcpOAuthCredentialRefreshDue(
  { refreshToken, expiresAt }: CustomMcpCredential,
  now: number,
): boolean {
  // A token with 20 minutes left is due, one with 45 is not. Without a refresh token nothing is
  // ever due.
  return (
    Boolean(refreshToken) &&
    (expiresAt === undefined || now >= expiresAt - CUSTOM_MCP_OAUTH_REFRESH_WINDOW_MS)
  );
}
