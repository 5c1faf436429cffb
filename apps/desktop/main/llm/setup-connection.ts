/*
 * Creates or changes a stored LLM connection from one setup request. The request is turned into a
 * set of changes over the stored record, or over a built-in template when the slug is new, and the
 * merged result is checked before anything is written. Then the credential is stored, then the
 * record, and finally the running app is brought in line: the connection is adopted, its agents
 * are invalidated and the change is broadcast. A problem found by the check comes back as a
 * refusal, while a failure in a later step is thrown to the caller.
 */
import type { LlmConnectionSetup, LlmOutcome } from '@ostral/contract/rpc/llm';
import { isAnthropicProvider, isCompatProvider } from '@ostral/core/llm-connections/auth-types';
import {
  getDefaultModelForConnection,
  getDefaultModelsForConnection,
} from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelOptionId } from '@ostral/core/models/model-registry';
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';
import {
  addLlmConnection,
  getLlmConnection,
  getLlmConnections,
  setDefaultLlmConnection,
  setLimitReached,
  updateLlmConnection,
} from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { createBuiltInConnection } from '@ostral/shared/llm/built-in-connections';
import { ipcLog } from '@ostral/shared/logging/logger';
import { track } from '../analytics/analytics';
import { adoptConnection } from './adopt-connection';
import { clearConnectionAuthFailed } from './auth-failed';
import type { LlmDeps } from './llm-deps';
import { invalidateNativeAnthropicModelsHydration } from './model-metadata';
import { refused, SUCCEEDED } from './outcome';

/** For a connection with a key, the endpoint decides whether it is Anthropic's own or a compatible one. */
function endpointChanges(connection: LlmConnection, baseUrl: string | undefined): Partial<LlmConnection> {
  // Connections that are not Anthropic's, or that use oauth or managed auth, keep their provider
  // and auth type whatever the address. For the others the two types follow the address: giving
  // one yields anthropic_compat with api_key_with_endpoint, clearing it yields anthropic with
  // api_key.
  const { providerType, authType } = connection;
  if (!isAnthropicProvider(providerType) || authType === 'oauth' || authType === 'managed')
    return { baseUrl };
  if (baseUrl) return { baseUrl, providerType: 'anthropic_compat', authType: 'api_key_with_endpoint' };
  // The baseUrl member is kept although it is undefined here, since its presence is what clears
  // the stored address. The model list is reset only if the connection had an address before, so a
  // connection that already used the provider's own endpoint keeps its list.
  return {
    baseUrl,
    providerType: 'anthropic',
    authType: 'api_key',
    // The models of another endpoint mean nothing here.
    ...(connection.baseUrl && {
      models: getDefaultModelsForConnection('anthropic'),
      defaultModel: getDefaultModelForConnection('anthropic'),
    }),
  };
}

/** A member that is present and undefined is one to clear. */
function collectChanges(
  connection: LlmConnection,
  { name, baseUrl, defaultModel, models }: LlmConnectionSetup,
): Partial<LlmConnection> {
  // The order of the spreads matters: a model or list named in the request overrides the defaults
  // that endpointChanges may have put in. Undefined in the request leaves a member out of the
  // changes, while a blank value clears it, so a baseUrl of "  " becomes a present, undefined
  // baseUrl.
  const changes: Partial<LlmConnection> = {
    ...(name !== undefined && { name: name.trim() }),
    ...(baseUrl !== undefined && endpointChanges(connection, baseUrl?.trim() || undefined)),
    ...(defaultModel !== undefined && { defaultModel: defaultModel || undefined }),
    ...(models !== undefined && { models: models ?? undefined }),
  };
  const [firstModel] = changes.models ?? [];
  // Looks at the merged result, so a default that is already stored is kept. If the request clears
  // the default and sends models a and b, a becomes the default.
  if (firstModel && !{ ...connection, ...changes }.defaultModel)
    changes.defaultModel = getModelOptionId(firstModel);
  return changes;
}

/**
 * Takes the merged connection first and the bare changes second. The name and the list are judged
 * only when this request changes them, but the default model is the one that would end up stored.
 */
function findProblem(
  { providerType, defaultModel }: LlmConnection,
  { name, models }: Partial<LlmConnection>,
): string | undefined {
  if (name === '') return 'Connection name cannot be empty.';
  const { model } = resolveRuntimeModelSelection(defaultModel);
  if (models?.length && model && !models.map(getModelOptionId).includes(model)) {
    return `Default model "${defaultModel}" is not in the provided model list.`;
  }
  if (isCompatProvider(providerType) && !defaultModel)
    return 'Default model is required for compatible endpoints.';
  return undefined;
}

function addConnection(connection: LlmConnection): void {
  if (!addLlmConnection(connection)) throw new Error('Failed to add LLM connection');
  ipcLog.info(`Created LLM connection: ${connection.slug}`);
}

function saveChanges(slug: string, changes: Partial<LlmConnection>): void {
  // Object.entries also yields members that are present and undefined. They are passed on as null,
  // so that a cleared member stays distinct from one that was not mentioned.
  const updates = Object.entries(changes).map(([key, value]) => [key, value ?? null]);
  if (updates.length === 0) return;
  updateLlmConnection(slug, Object.fromEntries(updates));
  // Forgets when the models were last refreshed, since the address or list may now differ. The
  // next hydration then counts as due.
  invalidateNativeAnthropicModelsHydration(slug);
  ipcLog.info(`Updated LLM connection settings: ${slug}`);
}

/**
 * Expects the merged connection, so that a change of auth type in the same request decides where
 * the credential goes.
 */
async function storeCredential({ slug, authType }: LlmConnection, credential: string): Promise<void> {
  if (authType === 'managed') {
    ipcLog.info('Skipping credential storage for managed connection (uses auth provider)');
  } else if (authType === 'oauth') {
    await getCredentialManager().setLlmOAuth(slug, { accessToken: credential });
    ipcLog.info('Saved OAuth access token to LLM connection');
  } else {
    await getCredentialManager().setLlmApiKey(slug, credential);
    ipcLog.info('Saved API key to LLM connection');
  }
}

function promoteToDefault(slug: string): void {
  if (setDefaultLlmConnection(slug)) ipcLog.info(`Promoted new LLM connection to global default: ${slug}`);
  else ipcLog.warn(`Failed to promote new LLM connection to global default: ${slug}`);
}

/** Whoever adds a new key beside the old one, and names neither, has to know which to delete. */
function withFreeName(connection: LlmConnection): LlmConnection {
  const taken = getLlmConnections().map(({ name }) => name);
  let { name } = connection;
  // Counts up from the original name until one is free: with "Claude" and "Claude 2" taken, the
  // result is "Claude 3". A name given in the request still replaces this one later.
  for (let number = 2; taken.includes(name); number += 1) name = `${connection.name} ${number}`;
  return { ...connection, name };
}

export async function setupConnection(setup: LlmConnectionSetup, deps: LlmDeps): Promise<LlmOutcome> {
  const { slug, baseUrl } = setup;
  const existing = getLlmConnection(slug);
  const base = existing ?? withFreeName(createBuiltInConnection(slug, { proxyUrl: deps.proxyUrl, baseUrl }));
  const changes = collectChanges(base, setup);
  const connection = { ...base, ...changes };
  const problem = findProblem(connection, changes);
  // The credential and the record are written only after this point, so a refusal leaves both as
  // they were.
  if (problem) return refused(problem);

  // First, so that a failure never leaves the previous key with another address. The test of a key trims it too, and a
  // pasted line break is not allowed in a header.
  if (setup.credential) await storeCredential(connection, setup.credential.trim() || setup.credential);
  if (existing) saveChanges(slug, changes);
  else addConnection(connection);
  try {
    // Only a connection that was just created takes over as the default. Editing an existing one
    // leaves the user's choice alone, and a new managed connection is not promoted.
    if (!existing && connection.authType !== 'managed') promoteToDefault(slug);
    clearConnectionAuthFailed(slug);
    setLimitReached(slug);
    await adoptConnection(deps, slug);
    await deps.sessionManager.invalidateAgentsForConnection(slug, 'llm_connection_setup');
    ipcLog.info('Reinitialized auth after LLM connection setup');
  } finally {
    // The record stays stored when a later step fails.
    deps.broadcastInvalidation('llmConnections');
  }
  // Reached only when the steps above succeeded, because the finally block lets an error pass
  // through.
  track('desktop_llm_connection_setup_submitted', {
    auth_type: connection.authType,
    provider_type: connection.providerType,
    has_custom_endpoint: Boolean(connection.baseUrl),
    has_custom_model_list: Boolean(setup.models?.length),
  });
  return SUCCEEDED;
}
