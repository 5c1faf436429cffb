/*
 * Works out the key, address and authentication mode for a direct Anthropic call. It picks a
 * connection, checks that its provider is Anthropic's kind, resolves its credentials and then its
 * base URL. Each check that fails logs its reason and ends in null, so callers must handle having
 * no credentials.
 */
import { isAnthropicProvider } from '@ostral/core/llm-connections/auth-types';
import { getValidClaudeOAuthToken } from '../auth/claude-token';
import { resolveAnthropicConnectionAuth } from '../auth/connection-auth';
import { getDefaultLlmConnection, getLlmConnection } from '../config/llm-connections';
import { getCredentialManager } from '../credentials/manager';
import { debug } from '../logging/debug';
import { resolveConnectionBaseUrl } from './connection-base-url';

export interface ActiveAnthropicCredentials {
  apiKey: string;
  baseUrl: string;
  /**
   * Tells how apiKey is to be sent, since that field may also hold an access token.
   */
  authMode: 'bearer' | 'apiKey';
}

/** What a model call outside any session needs. `component` labels the log line that says why there is none. */
export async function resolveActiveAnthropicCredentials(
  component: string,
  { proxyUrl, connectionSlug }: { proxyUrl: string; connectionSlug?: string },
): Promise<ActiveAnthropicCredentials | null> {
  const skip = (reason: string) => {
    debug(`[${component}] ${reason}; skipping`);
    return null;
  };
  // Only a missing slug falls back to the default; an empty one stops at the next check.
  const slug = connectionSlug ?? getDefaultLlmConnection();
  if (!slug) return skip('no default LLM connection');
  const connection = getLlmConnection(slug);
  if (!connection) return skip(`connection ${slug} not found`);
  const { providerType } = connection;
  if (!isAnthropicProvider(providerType))
    return skip(`connection ${slug} is not Anthropic (${providerType})`);
  // The Claude sign-in token is fetched only for the provider type 'anthropic'. Other accepted
  // types get null, so that token does not go to their endpoints.
  const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager(), {
    resolveOauthAccessToken: async () =>
      providerType === 'anthropic' ? (await getValidClaudeOAuthToken(slug)).accessToken : null,
  });
  if (!auth) return skip(`no credentials resolved for ${slug}`);
  return {
    apiKey: auth.value,
    baseUrl: resolveConnectionBaseUrl(connection, proxyUrl),
    authMode: auth.kind === 'authToken' ? 'bearer' : 'apiKey',
  };
}
