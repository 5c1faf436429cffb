import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getValidClaudeOAuthToken } from '@ostral/shared/auth/claude-token';
import type { ConnectionAuthDeps } from './connection-env';

export type TokenRefresh = () => Promise<string | null>;

/** How the engine gets a new token after its own was refused; undefined for a connection that has no such way. */
export function buildOAuthTokenRefreshCallback(
  connection: LlmConnection | null | undefined,
  authProvider: ConnectionAuthDeps['authProvider'],
): TokenRefresh | undefined {
  if (connection?.authType === 'oauth') {
    return async () => (await getValidClaudeOAuthToken(connection.slug, { forceRefresh: true })).accessToken;
  }
  if (connection?.authType !== 'managed' || !authProvider) return undefined;
  return async () => {
    const result = await authProvider.resolveCredential({ forceRefresh: true });
    return result.type === 'resolved' ? result.jwt : null;
  };
}
