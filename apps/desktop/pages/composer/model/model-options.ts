/*
 * Works out what the model control has to show, without keeping any state.
 * `deriveModelControlState` settles the connection first, then the model id, and then looks that
 * id up among the entries that `modelsOf` builds for the connection. `describeAuto` adjusts the
 * notes of such entries for display.
 */
import { isCompatProvider } from '@ostral/core/llm-connections/auth-types';
import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import { resolveEffectiveConnectionSlug } from '@ostral/core/llm-connections/connection-slug';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelDisplayName } from '@ostral/core/models/model-names';
import {
  ANTHROPIC_MODELS,
  FACTORY_DEFAULT_MODEL,
  getModelOptionId,
  isMorphRouterModelId,
  normalizeModelSelectionId,
} from '@ostral/core/models/model-registry';
import { getModelsWithAutoOption } from '@ostral/core/models/model-selection';

export const IMAGE_MODEL_OPTIONS = [
  { id: 'gpt-image-2', name: 'GPT Image 2', note: 'Preferred; medium quality (~$0.04/img)' },
  { id: 'flux-pro-ultra', name: 'FLUX Pro Ultra', note: 'Good quality + aesthetics ($0.06/img)' },
  { id: 'nano-banana-pro', name: 'Nano Banana Pro', note: 'Best prompt adherence ($0.15/img)' },
  { id: 'flux-dev', name: 'FLUX.1 Dev', note: 'Fast iterations ($0.025/img)' },
] as const;

export function modelsOf(connection: LlmConnection | undefined) {
  // Without a connection, or with one that lists no models, the Anthropic models are offered. An
  // option is either a bare id or a record; a name in the record wins over the one derived from
  // the id.
  return getModelsWithAutoOption(connection?.models?.length ? connection.models : ANTHROPIC_MODELS).map(
    (option) => {
      const id = getModelOptionId(option);
      const record = typeof option === 'string' ? undefined : option;
      return { id, name: record?.name ?? getModelDisplayName(id), note: record?.description };
    },
  );
}

type ModelChoice = ReturnType<typeof modelsOf>[number];

/** Without a router, Auto is one model under another name. */
export function describeAuto(models: readonly ModelChoice[], canRoute: boolean): readonly ModelChoice[] {
  if (canRoute) return models;
  return models.map((model) =>
    isMorphRouterModelId(model.id) ? { ...model, note: 'Runs every turn on Opus.' } : model,
  );
}

/** The connection and the model with which the next message would be sent. */
export function deriveModelControlState(
  currentModel: string | undefined,
  currentConnection: string | undefined,
  connections: readonly LlmConnection[],
) {
  const effectiveConnection = resolveEffectiveConnectionSlug(currentConnection, connections);
  const connection = connections.find(({ slug }) => slug === effectiveConnection);
  // A compat connection with at most one listed model leaves nothing to choose, so its default
  // model outranks `currentModel`: a chat set to model A that moves to such a connection with
  // default B gets B. An empty default falls through to `currentModel`.
  const offersNoChoice =
    connection && isCompatProvider(connection.providerType) && (connection.models?.length ?? 0) <= 1;
  const connectionDefaultModel = offersNoChoice ? connection.defaultModel : undefined;
  const modelId = normalizeModelSelectionId(
    connectionDefaultModel || currentModel || connection?.defaultModel || FACTORY_DEFAULT_MODEL,
  );
  const models = modelsOf(connection);
  // Ids are compared in normalized form first. Only if that finds nothing does the id count that
  // `resolveModelOn` gives for this connection. If neither is listed, `modelId` itself is
  // returned, with a name derived from it.
  const listed =
    models.find(({ id }) => normalizeModelSelectionId(id) === modelId) ??
    models.find(({ id }) => id === resolveModelOn(connection, modelId));
  return {
    connection,
    effectiveModel: listed?.id ?? modelId,
    currentModelDisplayName: listed?.name ?? getModelDisplayName(modelId),
    availableModels: connectionDefaultModel
      ? [{ id: listed?.id ?? modelId, name: listed?.name ?? getModelDisplayName(modelId), note: undefined }]
      : models,
  };
}
