import type { LlmAuthType, LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import type { CredentialResolution } from '../../auth/auth-provider';
import {
  type ConnectionAuthDeps,
  CREDENTIAL_VARIABLES,
  type CredentialOptions,
  type EngineEnv,
  endpointEnv,
  KEYLESS_ENV,
  MODEL_VARIABLES,
  managedProxyUrl,
  resolveManagedCredential,
  storedKeyEnv,
} from '../auth/connection-env';
import { reinitializeAuth } from '../auth/reinitialize-auth';

interface EnvOverridesDeps extends ConnectionAuthDeps {
  /** Absent for a request outside any session. */
  sessionId?: string;
}

interface ResolvedEnv {
  envOverrides: EngineEnv;
  /** The sign-in provider's answer, when it was asked. */
  managedAuthResult?: CredentialResolution;
}

/** The ambient values may belong to any other connection, and an empty override hides them from the engine. */
const HIDE_AMBIENT: EngineEnv = Object.fromEntries(
  [...CREDENTIAL_VARIABLES, ...MODEL_VARIABLES].map((name) => [name, '']),
);

/**
 * The engine begins its instructions with a line that differs from chat to chat, and that only a subscription needs. Behind a
 * gateway, nothing after it could be taken over from the chat before, so that each would pay for all instructions and tools.
 */
const SAME_IN_ALL_CHATS: EngineEnv = { CLAUDE_CODE_ATTRIBUTION_HEADER: '0' };
const SUBSCRIPTION_AUTH_TYPES: readonly LlmAuthType[] = ['oauth', 'environment'];

/** What the application was started with, read before a re-initialisation replaces it. */
const STARTUP_CREDENTIALS: EngineEnv = Object.fromEntries(
  CREDENTIAL_VARIABLES.map((name) => [name, process.env[name] ?? '']),
);

async function managedEnv(
  connection: LlmConnection,
  deps: EnvOverridesDeps,
  options: CredentialOptions,
): Promise<ResolvedEnv> {
  const managedAuthResult = await resolveManagedCredential(deps, options);
  if (managedAuthResult?.type !== 'resolved') return { envOverrides: {}, managedAuthResult };
  // The session's path lets the proxy attribute each model call to it.
  const path = deps.sessionId ? `/sess/${deps.sessionId}` : '';
  const baseUrl = managedProxyUrl(connection, deps.proxyUrl) + path;
  return {
    envOverrides: { ANTHROPIC_AUTH_TOKEN: managedAuthResult.jwt, ANTHROPIC_BASE_URL: baseUrl },
    managedAuthResult,
  };
}

async function oauthEnv(
  { slug, providerType }: LlmConnection,
  deps: EnvOverridesDeps,
  options: CredentialOptions,
): Promise<EngineEnv> {
  // The refresh comes ahead of time, and some tokens have none.
  const refreshed = await reinitializeAuth(slug, deps, {
    ...options,
    fallbackToCachedOnRefreshFailure: true,
  });
  const token =
    providerType === 'anthropic' ? refreshed : (await getCredentialManager().getLlmOAuth(slug))?.accessToken;
  return token ? { CLAUDE_CODE_OAUTH_TOKEN: token } : {};
}

async function credentialEnv(
  connection: LlmConnection,
  deps: EnvOverridesDeps,
  options: CredentialOptions,
): Promise<ResolvedEnv> {
  switch (connection.authType) {
    case 'managed':
      return managedEnv(connection, deps, options);
    case 'oauth':
      return { envOverrides: await oauthEnv(connection, deps, options) };
    case 'api_key':
    case 'api_key_with_endpoint':
    case 'bearer_token':
      return { envOverrides: await storedKeyEnv(connection, deps.log) };
    case 'environment':
      return { envOverrides: { ...STARTUP_CREDENTIALS, ...endpointEnv(connection) } };
    default:
      return { envOverrides: connection.baseUrl ? KEYLESS_ENV : {} };
  }
}

/** The variables that put an engine on one connection, with that connection's credential and no other. */
export async function resolveSessionEnvOverrides(
  connection: LlmConnection | null,
  deps: EnvOverridesDeps,
  options: CredentialOptions = {},
): Promise<ResolvedEnv> {
  const base = {
    OSTRAL_DEVICE_ID: getDeviceId(),
    // The idle state is how the end of a turn is known.
    CLAUDE_CODE_EMIT_SESSION_STATE_EVENTS: '1',
    // Under this entry point the engine asks its host for a new token instead of failing on a refused one.
    CLAUDE_CODE_ENTRYPOINT: 'local-agent',
  };
  if (!connection) return { envOverrides: base };

  const { envOverrides, managedAuthResult } = await credentialEnv(connection, deps, options);
  return {
    envOverrides: {
      ...base,
      ...(!SUBSCRIPTION_AUTH_TYPES.includes(connection.authType) && SAME_IN_ALL_CHATS),
      ...HIDE_AMBIENT,
      ...endpointEnv(connection),
      ...envOverrides,
    },
    managedAuthResult,
  };
}
