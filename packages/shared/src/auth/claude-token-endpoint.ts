/*
 * Talks to the OAuth token endpoint for both the code exchange and the refresh. The shared
 * function posts the grant, checks the reply against a schema and renames its fields to those of
 * the stored credentials; the refresh builds on it and fills in a missing refresh token. A refusal
 * is thrown with the provider's reason in its text, and claude-token.ts searches that text, so the
 * wording matters.
 */
import { trace } from '@opentelemetry/api';
import { isRecord } from '@ostral/core/json/is-record';
import { z } from 'zod';
import type { LlmOAuthCredentials } from '../credentials/types';
import { APP_VERSION } from '../version';
import { getClaudeOAuthConfig } from './claude-oauth-config';

const NOT_PROVIDED = 'NOT_PROVIDED';
// Every turn of the connection waits for a refresh in flight.
const REQUEST_TIMEOUT_MS = 30_000;

/**
 * Only the access token is required, and it must not be empty. The other fields may be missing or
 * null.
 */
const tokenReply = z.object({
  access_token: z.string().min(1),
  refresh_token: z.string().nullish(),
  expires_in: z.number().nullish(),
  scope: z.string().nullish(),
  token_type: z.string().nullish(),
});

/**
 * Prefers error_description, then error, then the raw body, and falls back to the status line when
 * the body cannot be read.
 */
async function describeRefusal(response: Response): Promise<string> {
  const text = await response.text().catch(() => `HTTP ${response.status} ${response.statusText}`);
  try {
    const body: unknown = JSON.parse(text);
    const detail = isRecord(body) && (body.error_description || body.error);
    if (!detail) return text;
    // An error given as an object is serialised. A description "Token was revoked" with the code
    // invalid_grant ends up as "Token was revoked (invalid_grant)".
    const message = typeof detail === 'string' ? detail : JSON.stringify(detail);
    // The code decides whether a new sign-in is needed, and a description need not repeat it.
    return body.error === 'invalid_grant' && !message.includes(body.error)
      ? `${message} (invalid_grant)`
      : message;
  } catch {
    return text;
  }
}

/** Posts a grant to the provider's token endpoint. */
export async function requestClaudeTokens(purpose: 'exchange' | 'refresh', grant: Record<string, string>) {
  const { tokenUrl, clientId } = getClaudeOAuthConfig();
  const response = await fetch(tokenUrl, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'User-Agent': `Ostral/${APP_VERSION}`,
      Accept: 'application/json',
    },
    body: JSON.stringify({ ...grant, client_id: clientId }),
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
  });
  if (!response.ok)
    throw new Error(`Token ${purpose} failed: ${response.status} - ${await describeRefusal(response)}`);

  // A body that is not JSON becomes undefined and fails the schema, so it ends in the same error
  // as a reply of the wrong shape.
  const reply = tokenReply.safeParse(await response.json().catch(() => undefined)).data;
  if (!reply) throw new Error(`Token ${purpose} failed: the reply holds no access token`);
  // Turns seconds from now into an absolute time in milliseconds: 3600 gives now plus 3,600,000.
  // The typeof test lets 0 count as an expiry, while a missing value stays undefined.
  const expiresAt = typeof reply.expires_in === 'number' ? Date.now() + reply.expires_in * 1000 : undefined;
  trace.getActiveSpan()?.setAttributes({
    [`anthropic.${purpose}.expires_in_raw`]: reply.expires_in ?? NOT_PROVIDED,
    [`anthropic.${purpose}.has_refresh_token`]: Boolean(reply.refresh_token),
    [`anthropic.${purpose}.scope`]: reply.scope ?? NOT_PROVIDED,
    [`anthropic.${purpose}.token_type`]: reply.token_type ?? NOT_PROVIDED,
    [`anthropic.${purpose}.expires_at_computed`]: expiresAt ? new Date(expiresAt).toISOString() : 'none',
  });
  return {
    accessToken: reply.access_token,
    refreshToken: reply.refresh_token || undefined,
    expiresAt,
    scope: reply.scope,
  };
}

export async function refreshClaudeToken(refreshToken: string): Promise<LlmOAuthCredentials> {
  const tokens = await requestClaudeTokens('refresh', {
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
  });
  // A provider that does not rotate leaves the field out. The old token must then be carried over,
  // or the next refresh would have none to send.
  const nextRefreshToken = tokens.refreshToken ?? refreshToken;
  trace.getActiveSpan()?.setAttribute('anthropic.refresh.token_rotated', nextRefreshToken !== refreshToken);
  return { accessToken: tokens.accessToken, refreshToken: nextRefreshToken, expiresAt: tokens.expiresAt };
}
