/*
 * Tests a stored connection against its provider and keeps what the answer reveals. The path
 * depends on the provider and auth type: non-Anthropic providers are checked for stored
 * credentials only, OAuth connections list the models with their token, and keyed ones either look
 * up their default model or try each configured model. Where the models are listed, a successful
 * test also stores their context windows, and OAuth tests set or clear the connection's
 * auth-failed mark. Errors that are not handled on the way end in testConnection, which turns them
 * into a refusal.
 */
import type Anthropic from '@anthropic-ai/sdk';
import type { LlmOutcome } from '@ostral/contract/rpc/llm';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isAnthropicProvider, isCompatProvider } from '@ostral/core/llm-connections/auth-types';
import { getDefaultModelForConnection } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelOptionId, normalizeModelId } from '@ostral/core/models/model-registry';
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';
import { getValidClaudeOAuthToken, type LlmTokenRefreshResult } from '@ostral/shared/auth/claude-token';
import { resolveAnthropicConnectionAuth } from '@ostral/shared/auth/connection-auth';
import { getLlmConnection, touchLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { createAnthropicClient } from '@ostral/shared/llm/anthropic-client';
import { resolveConnectionBaseUrl } from '@ostral/shared/llm/connection-base-url';
import { ipcLog } from '@ostral/shared/logging/logger';
import { clearConnectionAuthFailed, markConnectionAuthFailed } from './auth-failed';
import { collectAnthropicModelMetadata, persistNativeAnthropicContextWindows } from './model-metadata';
import { refused, SUCCEEDED } from './outcome';
import { describeConnectionTestFailure, isAuthenticationFailure } from './test-failures';
import { validateModels } from './validation-request';

function signedOut(slug: string, message = 'OAuth token expired. Please re-authenticate.'): LlmOutcome {
  markConnectionAuthFailed(slug);
  return refused(message);
}

/**
 * Without an access token there are two cases. If the stored OAuth credentials are still there,
 * the renewal failed for now and the connection is not marked as signed out. If they are gone, it
 * is marked and the user has to sign in again.
 */
async function tryOAuthToken(
  slug: string,
  { accessToken, migrationRequired }: LlmTokenRefreshResult,
): Promise<LlmOutcome> {
  // One that was refused is gone by now.
  if (!accessToken && (await getCredentialManager().hasLlmCredentials(slug, 'oauth')))
    return refused('The sign-in could not be renewed. Check your internet connection and try again.');
  if (!accessToken) return signedOut(slug, migrationRequired?.message);
  const client = createAnthropicClient({ kind: 'authToken', value: accessToken });
  // Listing the models is the actual test: a rejected token makes the listing throw, so the lines
  // below run only after the provider has accepted it. The windows it returns are stored, which
  // also restarts the interval until the next hydration.
  persistNativeAnthropicContextWindows(
    slug,
    await collectAnthropicModelMetadata(client, { useOauthBetas: true }),
  );
  clearConnectionAuthFailed(slug);
  return SUCCEEDED;
}

async function testOAuth(slug: string): Promise<LlmOutcome> {
  try {
    return await tryOAuthToken(slug, await getValidClaudeOAuthToken(slug));
  } catch (error) {
    // Only an authentication failure is worth a new token. Others, such as an unreachable server,
    // go up to testConnection.
    if (!isAuthenticationFailure(error)) throw error;
  }
  ipcLog.info(`[LLM_CONNECTION_TEST] OAuth 401 for ${slug}, attempting token refresh and retry`);
  if (!(await getCredentialManager().getLlmOAuth(slug))?.refreshToken) {
    return signedOut(slug, 'OAuth token expired and no refresh token available. Please re-authenticate.');
  }
  // Tried once more only. This call is outside the try, so a second authentication failure is not
  // caught here and cannot start another refresh.
  return tryOAuthToken(slug, await getValidClaudeOAuthToken(slug, { forceRefresh: true }));
}

async function findDefaultModel(
  client: Anthropic,
  { slug, providerType, defaultModel }: LlmConnection,
): Promise<LlmOutcome> {
  // An empty default falls back to the provider type's own. The message below quotes chosen, while
  // the lookup uses the model id resolved from it.
  const chosen = defaultModel || getDefaultModelForConnection(providerType);
  const { model } = resolveRuntimeModelSelection(chosen);
  if (!model) return refused('Default model is not configured for this connection.');
  const metadata = await collectAnthropicModelMetadata(client);
  // Both sides are normalized, as the map's keys went through normalizeModelId too, so different
  // spellings of the same model still match.
  if (!metadata.has(normalizeModelId(model)))
    return refused(`Default model "${chosen}" is not available on this Anthropic connection.`);
  persistNativeAnthropicContextWindows(slug, metadata);
  return SUCCEEDED;
}

async function testKey(connection: LlmConnection, proxyUrl: string): Promise<LlmOutcome> {
  const { providerType, authType, defaultModel = '', models = [] } = connection;
  const isCompat = isCompatProvider(providerType);
  if (isCompat && !defaultModel)
    return refused('Default model is required for Anthropic-compatible providers.');
  const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager(), {
    allowNoAuth: true,
  });
  if (!auth)
    return refused(
      authType === 'environment'
        ? 'ANTHROPIC_API_KEY environment variable not set'
        : 'Could not retrieve credentials',
    );
  const client = createAnthropicClient(auth, resolveConnectionBaseUrl(connection, proxyUrl));
  // A compatible connection without configured models also takes this path, so its default has to
  // appear in the list that its endpoint returns.
  if (!isCompat || models.length === 0) return findDefaultModel(client, connection);

  // A compatible provider may have no list of models, so each is tried.
  const ids = models.map(getModelOptionId);
  // The default is checked against the configured ids first, so a mismatch is refused without
  // sending any validation request.
  return ids.includes(defaultModel)
    ? validateModels(client, ids)
    : refused(`Default model "${defaultModel}" is not in the configured model list.`);
}

/**
 * The text in how only completes the success log line; for a failed outcome it is not used.
 */
async function runTest(
  connection: LlmConnection,
  proxyUrl: string,
): Promise<{ outcome: LlmOutcome; how: string }> {
  if (!isAnthropicProvider(connection.providerType))
    return { outcome: SUCCEEDED, how: ' (credentials only)' };
  if (connection.authType === 'oauth')
    return { outcome: await testOAuth(connection.slug), how: ' (OAuth API call succeeded)' };
  return { outcome: await testKey(connection, proxyUrl), how: '' };
}

/** Asks the provider whether a stored connection works. */
export async function testConnection(slug: string, proxyUrl: string): Promise<LlmOutcome> {
  try {
    const connection = getLlmConnection(slug);
    if (!connection) return refused('Connection not found');
    // Looks for the kind of credential that the auth type calls for, so the connection is refused
    // before any request when that kind is missing.
    if (!(await getCredentialManager().hasLlmCredentials(slug, connection.authType)))
      return refused('No credentials configured');
    const { outcome, how } = await runTest(connection, proxyUrl);
    if (outcome.success) {
      ipcLog.info(`LLM connection validated${how}: ${slug}`);
      // Touched only after a successful test; a refused one leaves the record's mark as it was.
      touchLlmConnection(slug);
    }
    return outcome;
  } catch (error) {
    ipcLog.info(`[LLM_CONNECTION_TEST] Error for ${slug}: ${toErrorMessage(error).slice(0, 500)}`);
    return refused(describeConnectionTestFailure(error));
  }
}
