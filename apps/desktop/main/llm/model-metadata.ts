import { isDeepStrictEqual } from 'node:util';
import type Anthropic from '@anthropic-ai/sdk';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { type ModelSelectionOption, normalizeModelId } from '@ostral/core/models/model-registry';
import { resolveAnthropicConnectionAuth } from '@ostral/shared/auth/connection-auth';
import { getLlmConnection, updateLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { ANTHROPIC_OAUTH_BETA, createAnthropicClient } from '@ostral/shared/llm/anthropic-client';
import { resolveConnectionBaseUrl } from '@ostral/shared/llm/connection-base-url';
import { ipcLog } from '@ostral/shared/logging/logger';
import { failureMessage } from '../ipc/failure-message';

/** Every model that the provider offers, by canonical id, with its maximum input tokens where it reports them. */
export type ModelMetadata = Map<string, number | undefined>;

const NATIVE_ANTHROPIC_MODEL_METADATA_CACHE_TTL_MS = 30 * 60_000;
/** The list of connections waits for this request, and does well enough without its answer. */
const HYDRATION_REQUEST_OPTIONS = { timeout: 3000, maxRetries: 0 };

const hydratedAt = new Map<string, number>();

export function invalidateNativeAnthropicModelsHydration(slug: string): void {
  hydratedAt.delete(slug);
}

function nativeAnthropicModelsNeedHydration({ slug, models }: LlmConnection): boolean {
  const age = Date.now() - (hydratedAt.get(slug) ?? 0);
  return Boolean(models?.length) && age >= NATIVE_ANTHROPIC_MODEL_METADATA_CACHE_TTL_MS;
}

export async function collectAnthropicModelMetadata(
  client: Anthropic,
  { useOauthBetas = false } = {},
): Promise<ModelMetadata> {
  const metadata: ModelMetadata = new Map();
  const headers = useOauthBetas ? { 'anthropic-beta': ANTHROPIC_OAUTH_BETA } : {};
  for await (const model of client.models.list({}, { headers })) {
    metadata.set(normalizeModelId(model.id), model.max_input_tokens ?? undefined);
  }
  return metadata;
}

function withContextWindow(option: ModelSelectionOption, metadata: ModelMetadata): ModelSelectionOption {
  if (typeof option === 'string' || !metadata.has(normalizeModelId(option.id))) return option;
  const { contextWindow: _stored, ...definition } = option;
  const contextWindow = metadata.get(normalizeModelId(option.id));
  return contextWindow === undefined ? definition : { ...definition, contextWindow };
}

/** Stores the reported windows with the connection's models, and answers the list to show. */
export function persistNativeAnthropicContextWindows(
  slug: string,
  metadata: ModelMetadata,
): ModelSelectionOption[] | undefined {
  hydratedAt.set(slug, Date.now());
  // Read afresh: the user may have changed the list while the provider was answering.
  const stored = getLlmConnection(slug)?.models;
  const models = stored?.map((option) => withContextWindow(option, metadata));
  if (isDeepStrictEqual(models, stored)) return stored;
  try {
    updateLlmConnection(slug, { models });
  } catch (error) {
    ipcLog.warn(`Failed to persist hydrated model metadata for ${slug}`, error);
  }
  return models;
}

/** The connection's models, with their windows refreshed when that is due and the provider answers. */
export async function hydrateModels(
  connection: LlmConnection,
  proxyUrl: string,
): Promise<ModelSelectionOption[] | undefined> {
  if (!nativeAnthropicModelsNeedHydration(connection)) return connection.models;
  try {
    const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager());
    if (!auth) return connection.models;
    const client = createAnthropicClient(auth, resolveConnectionBaseUrl(connection, proxyUrl)).withOptions(
      HYDRATION_REQUEST_OPTIONS,
    );
    return persistNativeAnthropicContextWindows(
      connection.slug,
      await collectAnthropicModelMetadata(client, auth),
    );
  } catch (error) {
    ipcLog.info(
      `Skipping SDK model metadata hydration for ${connection.slug}: ${failureMessage(error, 'Unknown error')}`,
    );
    return connection.models;
  }
}
