import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  createManagedMiniMaxConnection,
  isMiniMaxConnection,
} from '@ostral/core/llm-connections/provider-presets';
import { getDefaultAnthropicUrl } from './default-base-url';

/**
 * Where a direct call on the connection goes. A managed connection sends the user's sign-in token, so it goes to
 * today's proxy and not to the address that was stored when the connection was made.
 */
export function resolveConnectionBaseUrl(connection: LlmConnection, proxyUrl: string): string {
  if (connection.authType !== 'managed') return connection.baseUrl || getDefaultAnthropicUrl();
  const miniMaxUrl =
    isMiniMaxConnection(connection) && createManagedMiniMaxConnection(proxyUrl, connection.createdAt).baseUrl;
  return miniMaxUrl || proxyUrl;
}
