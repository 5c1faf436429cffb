import {
  ANTHROPIC_MODELS,
  FACTORY_DEFAULT_MODEL,
  getModelById,
  getModelOptionId,
  MODEL_REGISTRY,
  type ModelDefinition,
  type ModelSelectionOption,
  normalizeModelId,
} from '../models/model-registry';
import { resolveRuntimeModelSelection } from '../models/model-selection';
import { isCompatProvider } from './auth-types';
import type { LlmConnection, LlmProviderType } from './llm-connection';

const DEFAULT_COMPAT_MODELS = [
  'anthropic/claude-opus-4.7',
  'anthropic/claude-sonnet-4.6',
  'anthropic/claude-haiku-4.5',
] as const;

/** A connection's list holds only the windows its provider reported, never the registry's. */
function registryRowsWithoutWindows(): ModelDefinition[] {
  return ANTHROPIC_MODELS.map(({ contextWindow: _registryWindow, ...row }) => row);
}

export function getDefaultModelsForConnection(providerType: LlmProviderType): ModelSelectionOption[] {
  return isCompatProvider(providerType) ? [...DEFAULT_COMPAT_MODELS] : registryRowsWithoutWindows();
}

export function getDefaultModelForConnection(providerType: LlmProviderType): string {
  return isCompatProvider(providerType) ? DEFAULT_COMPAT_MODELS[0] : FACTORY_DEFAULT_MODEL;
}

/** Brings an Anthropic connection's models and default in line with the registry; others are left as they are. */
export function reconcileLlmConnection(connection: LlmConnection): LlmConnection {
  if (connection.providerType !== 'anthropic') return connection;

  const reportedWindows = new Map<string, number>();
  for (const option of connection.models ?? []) {
    if (typeof option !== 'string' && option.contextWindow)
      reportedWindows.set(normalizeModelId(option.id), option.contextWindow);
  }
  const models = registryRowsWithoutWindows().map((row) => {
    const contextWindow = reportedWindows.get(row.id);
    return contextWindow ? { ...row, contextWindow } : row;
  });

  // Every spelling of Auto falls through to the factory default, which is Auto.
  const stored = normalizeModelId(connection.defaultModel ?? '');
  const defaultModel = models.some(({ id }) => id === stored) ? stored : FACTORY_DEFAULT_MODEL;
  return { ...connection, models, defaultModel };
}

function searchText(option: ModelSelectionOption): string {
  return (
    typeof option === 'string' ? option : [option.id, option.name, option.shortName].join(' ')
  ).toLowerCase();
}

/** For one of these alone, the engine takes the newest model that it knows, which the connection may not have. */
const FAMILIES = [...new Set(MODEL_REGISTRY.map(({ shortName }) => shortName.toLowerCase()))];

/**
 * The id under which the connection runs a choice of model. One that it does not list, such as another connection's, becomes
 * its model of the same family, else its default. Undefined when nothing was chosen.
 */
export function resolveModelOn(
  connection: Pick<LlmConnection, 'models' | 'defaultModel'> | null | undefined,
  selectionId: string | null | undefined,
): string | undefined {
  const { model } = resolveRuntimeModelSelection(selectionId);
  const { models = [], defaultModel } = connection ?? {};
  const isChosen = (option: ModelSelectionOption) => normalizeModelId(getModelOptionId(option)) === model;
  if (!model || models.length === 0 || models.some(isChosen)) return model;

  const family = FAMILIES.find((name) => model.toLowerCase().includes(name));
  const relative = models.find((option) => family && searchText(option).includes(family));
  if (relative) return getModelOptionId(relative);
  if (model === family) return model;
  if (defaultModel && defaultModel !== selectionId) return resolveModelOn(connection, defaultModel);
  return getModelById(model) ? models.map(getModelOptionId)[0] : model;
}

/** The connection's small fast model, for titles, summaries and other one-shot completions. */
export function getMiniModel({ models }: Pick<LlmConnection, 'models'>): string | undefined {
  const matching = (pattern: RegExp) => models?.find((option) => pattern.test(searchText(option)));
  const pick = matching(/haiku/) ?? matching(/\b(highspeed|fast)\b/) ?? models?.at(-1);
  return pick === undefined ? undefined : getModelOptionId(pick);
}
