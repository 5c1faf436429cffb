/*
 * Writes the endpoint, model names and credential of one connection into `process.env`, which the
 * whole main process shares. The connection is looked up first, then old variables are cleared,
 * and only then are the new ones set, so nothing of the previous connection lingers. A managed
 * connection that resolves leaves early and hands its JWT to the caller instead.
 */
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getValidClaudeOAuthToken } from '@ostral/shared/auth/claude-token';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import {
  type ConnectionAuthDeps,
  CREDENTIAL_VARIABLES,
  type CredentialOptions,
  endpointEnv,
  MODEL_VARIABLES,
  managedProxyUrl,
  resolveManagedCredential,
  storedKeyEnv,
} from './connection-env';

function clearVariables(names: readonly string[]): void {
  for (const name of names) delete process.env[name];
}

async function applyOAuthToken(
  { slug, providerType }: LlmConnection,
  log: ConnectionAuthDeps['log'],
  options: CredentialOptions,
): Promise<string | undefined> {
  // Only this provider's tokens go through the refresh helper, so `options` has no effect on the
  // others, whose stored token is used as it is.
  const isClaude = providerType === 'anthropic';
  const tokens = isClaude
    ? await getValidClaudeOAuthToken(slug, options)
    : await getCredentialManager().getLlmOAuth(slug);
  // A missing token is logged, not thrown. The caller has already cleared the credential
  // variables, so the process is left without a credential rather than with an old one.
  if (!tokens?.accessToken) {
    log.error(
      `${isClaude ? 'Failed to get valid OAuth token' : 'No OAuth token found'} for connection: ${slug}`,
    );
    return undefined;
  }
  process.env.CLAUDE_CODE_OAUTH_TOKEN = tokens.accessToken;
  log.info(`Set ${isClaude ? 'refreshed ' : ''}OAuth token for connection: ${slug}`);
  return isClaude ? tokens.accessToken : undefined;
}

async function applyConnection(
  connection: LlmConnection,
  deps: ConnectionAuthDeps,
  options: CredentialOptions,
): Promise<string | undefined> {
  const { slug, authType } = connection;
  deps.log.info(`Reinitializing auth for connection: ${slug} (${authType})`);

  if (authType === 'managed') {
    const result = await resolveManagedCredential(deps, options);
    // Nothing has been cleared at this point, so the environment stays as it was.
    if (!result) return undefined;
    if (result.type === 'resolved') {
      // The sign-in token never enters this environment: each launch hands it to its own engine.
      clearVariables(CREDENTIAL_VARIABLES);
      deps.log.info(
        `[Auth] Using managed JWT with direct proxy base URL ${managedProxyUrl(connection, deps.proxyUrl)}`,
      );
      return result.jwt;
    }
  }

  // `endpointEnv` leaves out what a connection does not set. Without this step, the model names of
  // a Sail connection would stay in force for the next one. A managed connection that did not
  // resolve also comes through here, gets its endpoint, matches no branch below and returns
  // undefined.
  clearVariables([...CREDENTIAL_VARIABLES, ...MODEL_VARIABLES, 'CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC']);
  Object.assign(process.env, endpointEnv(connection));
  if (authType === 'oauth') return applyOAuthToken(connection, deps.log, options);
  if (authType === 'api_key' || authType === 'api_key_with_endpoint' || authType === 'bearer_token') {
    Object.assign(process.env, await storedKeyEnv(connection, deps.log));
  }
  return undefined;
}

/**
 * Makes one connection (the default one, when none is named) the ambient one of this process: what an engine that is
 * started without overrides inherits. Answers the managed JWT or the Claude OAuth token, where there is one.
 */
export async function reinitializeAuth(
  connectionSlug: string | undefined,
  deps: ConnectionAuthDeps,
  options: CredentialOptions = {},
): Promise<string | undefined> {
  try {
    const slug = connectionSlug || getDefaultLlmConnection();
    if (!slug) deps.log.warn('No LLM connection slug available for reinitializeAuth');
    const connection = slug ? getLlmConnection(slug) : null;
    // The `await` keeps a rejection inside this `try`, so it is logged before it is thrown on.
    if (connection) return await applyConnection(connection, deps, options);

    clearVariables(CREDENTIAL_VARIABLES);
    deps.log.error(`No LLM connection found for slug: ${slug}`);
    return undefined;
  } catch (error) {
    deps.log.error('Failed to reinitialize auth:', error);
    throw error;
  }
}
