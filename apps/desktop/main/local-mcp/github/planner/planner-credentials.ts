/*
 * Finds the credentials for a planner run and translates them into environment variables for the
 * engine. Resolving gives null when there are no credentials or no default connection, and adds a
 * token callback only for an Anthropic OAuth connection. The variables are built separately from
 * the key, address and sign-in mode.
 */
import type { GetOAuthToken } from '@ostral/claude-agent-sdk/query';
import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';
import { buildGetOAuthTokenCallback } from '@ostral/shared/agent/oauth-token-callback';
import { getValidClaudeOAuthToken } from '@ostral/shared/auth/claude-token';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import {
  type ActiveAnthropicCredentials,
  resolveActiveAnthropicCredentials,
} from '@ostral/shared/llm/active-credentials';

export interface TrustedGithubPlannerCredentials extends ActiveAnthropicCredentials {
  /** Only for an Anthropic account that signs in with OAuth. */
  getOAuthToken?: GetOAuthToken;
}

/** Those of the default LLM connection. */
export async function resolveTrustedGithubPlannerCredentials(
  proxyUrl: string,
): Promise<TrustedGithubPlannerCredentials | null> {
  const credentials = await resolveActiveAnthropicCredentials('local-mcp-trusted-github', { proxyUrl });
  const connectionSlug = getDefaultLlmConnection();
  if (!credentials || !connectionSlug) return null;
  const connection = getLlmConnection(connectionSlug);
  // Other connections, and a slug with no connection behind it, keep the resolved credentials and
  // get no callback.
  if (connection?.authType !== 'oauth' || connection.providerType !== 'anthropic') return credentials;
  const refresh = async () =>
    (await getValidClaudeOAuthToken(connectionSlug, { forceRefresh: true })).accessToken;
  return { ...credentials, getOAuthToken: buildGetOAuthTokenCallback(refresh, { connectionSlug }) };
}

/** Sets every credential variable, so that none of the application's own reaches the run. */
export function trustedGithubPlannerEnvOverrides({
  apiKey,
  baseUrl,
  authMode,
}: ActiveAnthropicCredentials): Record<string, string> {
  // Trailing slashes are removed first, so an address that differs only in these still counts as
  // direct.
  const isDirect = stripTrailingSlashes(baseUrl) === ANTHROPIC_API_URL;
  const isBearer = authMode === 'bearer';
  // The key goes into just one of the first three variables. A bearer token for the direct address
  // goes to CLAUDE_CODE_OAUTH_TOKEN, one for another address to ANTHROPIC_AUTH_TOKEN, and a key in
  // any other mode to ANTHROPIC_API_KEY.
  return {
    ANTHROPIC_API_KEY: isBearer ? '' : apiKey,
    ANTHROPIC_AUTH_TOKEN: isBearer && !isDirect ? apiKey : '',
    CLAUDE_CODE_OAUTH_TOKEN: isBearer && isDirect ? apiKey : '',
    ANTHROPIC_BASE_URL: isDirect ? '' : baseUrl,
    CLAUDE_CODE_ENTRYPOINT: 'local-agent',
  };
}
