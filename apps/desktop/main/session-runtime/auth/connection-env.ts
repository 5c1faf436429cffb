import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  isMiniMaxConnection,
  isSailConnection,
  MINIMAX_MANAGED_PROXY_PATH_SEGMENT,
  SAIL_DEFAULT_MODEL,
  SAIL_SMALL_FAST_MODEL,
} from '@ostral/core/llm-connections/provider-presets';
import { usesAnthropicApiKeyHeader } from '@ostral/shared/auth/connection-auth';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { getAnthropicUrlOverride } from '@ostral/shared/llm/default-base-url';
import type { Logger } from '@ostral/shared/logging/logger';
import type { AuthProvider, CredentialResolution } from '../../auth/auth-provider';

export type EngineEnv = Record<string, string>;

export interface ConnectionAuthDeps {
  /** Absent while sign-in is not set up. */
  authProvider?: Pick<AuthProvider, 'resolveCredential'> | null;
  proxyUrl: string;
  log: Pick<Logger, 'info' | 'warn' | 'error'>;
}

export interface CredentialOptions {
  forceRefresh?: boolean;
  /** When an OAuth token cannot be refreshed, go on with the stored one while it is good. */
  fallbackToCachedOnRefreshFailure?: boolean;
}

export const CREDENTIAL_VARIABLES = [
  'ANTHROPIC_API_KEY',
  'ANTHROPIC_AUTH_TOKEN',
  'CLAUDE_CODE_OAUTH_TOKEN',
  'ANTHROPIC_BASE_URL',
];
export const MODEL_VARIABLES = [
  'ANTHROPIC_MODEL',
  'ANTHROPIC_SMALL_FAST_MODEL',
  'ANTHROPIC_DEFAULT_OPUS_MODEL',
  'ANTHROPIC_DEFAULT_SONNET_MODEL',
  'ANTHROPIC_DEFAULT_HAIKU_MODEL',
];

/** The engine insists on a key even for a server that ignores it. */
export const KEYLESS_ENV: EngineEnv = { ANTHROPIC_API_KEY: 'not-needed' };

function sailModelEnv({ defaultModel }: LlmConnection): EngineEnv {
  const model = defaultModel ?? SAIL_DEFAULT_MODEL;
  return {
    ANTHROPIC_MODEL: model,
    ANTHROPIC_DEFAULT_OPUS_MODEL: model,
    ANTHROPIC_DEFAULT_SONNET_MODEL: model,
    ANTHROPIC_SMALL_FAST_MODEL: SAIL_SMALL_FAST_MODEL,
    ANTHROPIC_DEFAULT_HAIKU_MODEL: SAIL_SMALL_FAST_MODEL,
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  };
}

/** Where a connection leads, and the models that stand in for the engine's built-in ones there. */
export function endpointEnv(connection: LlmConnection): EngineEnv {
  const baseUrl = connection.baseUrl || getAnthropicUrlOverride();
  return {
    ...(baseUrl && { ANTHROPIC_BASE_URL: baseUrl }),
    ...(isSailConnection(connection) && sailModelEnv(connection)),
  };
}

/** The stored key of a key-based connection, in the variable that sends it in the right header. */
export async function storedKeyEnv(
  connection: LlmConnection,
  log: ConnectionAuthDeps['log'],
): Promise<EngineEnv> {
  const { slug, authType, baseUrl } = connection;
  const key = await getCredentialManager().getLlmApiKey(slug);
  if (key) {
    log.info(`Set API key for connection: ${slug}`);
    return usesAnthropicApiKeyHeader(connection)
      ? { ANTHROPIC_API_KEY: key, ANTHROPIC_AUTH_TOKEN: '' }
      : { ANTHROPIC_API_KEY: '', ANTHROPIC_AUTH_TOKEN: key };
  }

  const missing = `No API key found for connection: ${slug}. Enter it in Settings > General, under Connections.`;
  if (authType !== 'api_key') throw new Error(missing);
  if (!baseUrl) {
    log.error(missing);
    return {};
  }
  log.warn(`Using placeholder API key for keyless provider: ${slug}`);
  return KEYLESS_ENV;
}

export function managedProxyUrl(connection: LlmConnection, proxyUrl: string): string {
  const base = stripTrailingSlashes(proxyUrl);
  return isMiniMaxConnection(connection) ? `${base}/${MINIMAX_MANAGED_PROXY_PATH_SEGMENT}` : base;
}

/** Undefined when there is no sign-in provider to ask. */
export async function resolveManagedCredential(
  { authProvider, log }: ConnectionAuthDeps,
  { forceRefresh }: CredentialOptions,
): Promise<CredentialResolution | undefined> {
  if (!authProvider) {
    log.error('[Auth] AuthProvider not initialized');
    return undefined;
  }
  const result = await authProvider.resolveCredential({ forceRefresh });
  if (result.type !== 'resolved') log.warn(`[Auth] resolveCredential returned ${result.type}`);
  return result;
}
