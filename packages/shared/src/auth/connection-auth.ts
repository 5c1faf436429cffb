/*
 * Picks the secret for an Anthropic connection and the header it travels in. The resolver switches
 * on the auth type, fetches the secret from the matching source and hands it to a local helper
 * that builds the result. For the two API key types, the predicates above it choose the header
 * from the type and the base URL.
 */
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { isMiniMaxConnection } from '@ostral/core/llm-connections/provider-presets';
import type { CredentialManager } from '../credentials/manager';

/** A secret and how to send it: "apiKey" in the x-api-key header, "authToken" as a bearer token. */
export interface AnthropicConnectionAuth {
  kind: 'apiKey' | 'authToken';
  value: string;
  useOauthBetas: boolean;
}

interface ConnectionAuthOptions {
  resolveOauthAccessToken?: (connection: LlmConnection) => Promise<string | null>;
  allowNoAuth?: boolean;
}

/** The client library insists on a key even for servers that ignore it. */
export const KEYLESS_PLACEHOLDER = 'ollama';

export function usesAnthropicApiKeyHeaderForBaseUrl(baseUrl: string | null | undefined): boolean {
  return isMiniMaxConnection({ slug: '', baseUrl });
}

/**
 * Type api_key uses the key header whatever the URL. An api_key_with_endpoint connection does so
 * only for a MiniMax base URL and otherwise sends a bearer token.
 */
export function usesAnthropicApiKeyHeader(connection: Pick<LlmConnection, 'authType' | 'baseUrl'>): boolean {
  return connection.authType === 'api_key' || usesAnthropicApiKeyHeaderForBaseUrl(connection.baseUrl);
}

/** Null when the connection's secret is missing. */
export async function resolveAnthropicConnectionAuth(
  connection: LlmConnection,
  credentials: Pick<CredentialManager, 'getAuth' | 'getLlmOAuth' | 'getLlmApiKey'>,
  { resolveOauthAccessToken, allowNoAuth }: ConnectionAuthOptions = {},
): Promise<AnthropicConnectionAuth | null> {
  const { slug, authType } = connection;
  // An empty string counts as missing, like null. The betas flag follows the auth type, not the
  // header, so bearer_token gives authToken with the flag off.
  const sentAs = (kind: AnthropicConnectionAuth['kind'], value: string | null | undefined) =>
    value ? { kind, value, useOauthBetas: authType === 'oauth' } : null;

  switch (authType) {
    case 'managed':
      return sentAs('apiKey', (await credentials.getAuth())?.value);
    case 'oauth':
      // The stored token is read only when the resolver is absent or yields nothing. A rejection
      // by the resolver is passed on to the caller.
      return sentAs(
        'authToken',
        (await resolveOauthAccessToken?.(connection)) || (await credentials.getLlmOAuth(slug))?.accessToken,
      );
    case 'bearer_token':
      return sentAs('authToken', await credentials.getLlmApiKey(slug));
    case 'api_key':
    case 'api_key_with_endpoint':
      return sentAs(
        usesAnthropicApiKeyHeader(connection) ? 'apiKey' : 'authToken',
        await credentials.getLlmApiKey(slug),
      );
    case 'environment':
      return sentAs('apiKey', process.env.ANTHROPIC_API_KEY);
    case 'none':
      // Here null means that the caller did not allow a connection without auth, not that a secret
      // was lost.
      return allowNoAuth ? sentAs('apiKey', KEYLESS_PLACEHOLDER) : null;
    default:
      return null;
  }
}
