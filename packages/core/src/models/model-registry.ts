export interface ModelDefinition {
  id: string;
  name: string;
  /** The family name, for compact places. */
  shortName: string;
  description: string;
  provider: string;
  /** In tokens. Absent in a connection's list until the provider has reported it. */
  contextWindow?: number;
}

/** An entry of a connection's model list: an id, or a record with at least an id. */
export type ModelSelectionOption = string | (Pick<ModelDefinition, 'id'> & Partial<ModelDefinition>);

export const OPUS_4_7_MODEL_ID = 'claude-opus-4-7';
export const OPUS_4_8_MODEL_ID = 'claude-opus-4-8';

/** The order decides every lookup that takes the first matching row. */
export const MODEL_REGISTRY: readonly ModelDefinition[] = [
  {
    id: OPUS_4_7_MODEL_ID,
    name: 'Opus 4.7',
    shortName: 'Opus',
    description: 'Most capable for complex work',
    provider: 'anthropic',
    contextWindow: 1_000_000,
  },
  {
    id: OPUS_4_8_MODEL_ID,
    name: 'Opus 4.8',
    shortName: 'Opus',
    description: 'Newest Opus for complex work',
    provider: 'anthropic',
    contextWindow: 1_000_000,
  },
  {
    id: 'claude-sonnet-4-6',
    name: 'Sonnet 4.6',
    shortName: 'Sonnet',
    description: 'Best for everyday tasks',
    provider: 'anthropic',
    contextWindow: 1_000_000,
  },
  {
    id: 'claude-haiku-4-5-20251001',
    name: 'Haiku 4.5',
    shortName: 'Haiku',
    description: 'Fastest for quick answers',
    provider: 'anthropic',
    contextWindow: 200_000,
  },
];

export const ANTHROPIC_MODELS: readonly ModelDefinition[] = getModelsByProvider('anthropic');

/** The Opus that Auto and every fallback use: deliberately not the newest one. */
export const OPUS_MODEL_ID = OPUS_4_7_MODEL_ID;
export const SONNET_MODEL_ID = getModelIdByShortName('Sonnet');

export const MORPH_ROUTER_MODEL_ID = 'ostral-morph-router';
const LEGACY_MORPH_ROUTER_MODEL_ID = 'morph-auto';
const LEGACY_SONNET_OPUS_ADVISOR_MODEL_ID = 'ostral-sonnet-opus-advisor';

/** "Auto": runs on Opus and lets the routing service move simple turns to Sonnet. Not a registry row. */
export const MORPH_ROUTER_MODEL: ModelDefinition = {
  id: MORPH_ROUTER_MODEL_ID,
  name: 'Auto',
  shortName: 'Auto',
  description: 'Uses Morph to route simpler turns to Sonnet and keep harder work on Opus.',
  provider: 'anthropic',
  contextWindow: 1_000_000,
};

export const FACTORY_DEFAULT_MODEL = MORPH_ROUTER_MODEL_ID;

/** "[1m]" is the suffix with which the engine is asked for a one-million-token context. */
const MODEL_ID_ALIASES = new Map([
  ['claude-opus-4-7[1m]', OPUS_4_7_MODEL_ID],
  ['claude-opus-4-8[1m]', OPUS_4_8_MODEL_ID],
  ['claude-sonnet-4-6[1m]', 'claude-sonnet-4-6'],
]);

export function getModelsByProvider(provider: string): ModelDefinition[] {
  return MODEL_REGISTRY.filter((model) => model.provider === provider);
}

export function getModelIdByShortName(shortName: string): string {
  const model = MODEL_REGISTRY.find((row) => row.shortName === shortName);
  if (!model) throw new Error(`Model not found: ${shortName}`);
  return model.id;
}

/** The quick model for one-shot queries that name none. */
export function getDefaultSummarizationModel(): string {
  return getModelIdByShortName('Haiku');
}

export function getModelOptionId(option: ModelSelectionOption): string {
  return typeof option === 'string' ? option : option.id;
}

/** Folds aliases only; see `normalizeModelSelectionId` for a stored choice. */
export function normalizeModelId(modelId: string): string {
  return MODEL_ID_ALIASES.get(modelId) ?? modelId;
}

/** Trims, folds aliases and turns the older ids of Auto into the current one. */
export function normalizeModelSelectionId(modelId: string): string {
  const id = normalizeModelId(modelId.trim());
  return id === LEGACY_MORPH_ROUTER_MODEL_ID || id === LEGACY_SONNET_OPUS_ADVISOR_MODEL_ID
    ? MORPH_ROUTER_MODEL_ID
    : id;
}

export function getModelById(modelId: string): ModelDefinition | undefined {
  const id = normalizeModelSelectionId(modelId);
  return id === MORPH_ROUTER_MODEL_ID ? MORPH_ROUTER_MODEL : MODEL_REGISTRY.find((model) => model.id === id);
}

export function isMorphRouterModelId(modelId?: string | null): boolean {
  return getSessionDisplayModelId(modelId) === MORPH_ROUTER_MODEL_ID;
}

export function getSessionDisplayModelId(modelId?: string | null): string | undefined {
  return modelId ? normalizeModelSelectionId(modelId) : undefined;
}
