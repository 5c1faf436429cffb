/*
 * Turns a stored model choice into what the engine runs, and judges whether a connection's model
 * list can serve Auto. A session's choice falls from explicit to connection default to factory
 * default, and the winner passes through `resolveRuntimeModelSelection`, where Auto becomes Opus
 * plus a routing preset. The two functions that take a model list sort ids by family in the same
 * way, but the picker accepts several models of a family where the routing targets need exactly
 * one.
 */
import { type ClaudeModelFamily, getClaudeModelFamily } from './model-family';
import {
  FACTORY_DEFAULT_MODEL,
  getModelOptionId,
  isMorphRouterModelId,
  MORPH_ROUTER_MODEL,
  type ModelSelectionOption,
  normalizeModelSelectionId,
  OPUS_MODEL_ID,
} from './model-registry';

export type ModelRoutingPreset = 'morph';

/** What a stored model choice makes the engine run. */
export interface RuntimeModelSelection {
  model?: string;
  /** Never set here: callers apply a session's stored advisor on top. */
  advisorModel?: string;
  modelRoutingPreset?: ModelRoutingPreset;
}

export interface SessionModelSelection extends RuntimeModelSelection {
  selectionId: string;
  source: 'explicit' | 'connection_default' | 'factory_default';
}

export interface ClaudeModelRoutingTargets {
  opusModel?: string;
  sonnetModel?: string;
}

export type ClaudeRoutingTargetResolution =
  | { ok: true; targets: Required<ClaudeModelRoutingTargets> }
  | {
      ok: false;
      reason: 'ambiguous_route_target' | 'missing_route_target';
      targets: ClaudeModelRoutingTargets;
    };

/**
 * A blank id trims to an empty string and comes out as undefined, so that it counts as no choice.
 */
function toSelectionId(modelId?: string | null): string | undefined {
  return normalizeModelSelectionId(modelId ?? '') || undefined;
}

function idsOfFamily(models: readonly ModelSelectionOption[], family: ClaudeModelFamily): string[] {
  // Ids keep the connection's spelling, and the Set drops exact repeats only: one id given as a
  // string and again as a record counts once.
  return [...new Set(models.map(getModelOptionId).filter((id) => getClaudeModelFamily(id) === family))];
}

/** See `resolveModelOn` for what a given connection calls the model. */
export function resolveRuntimeModelSelection(modelId?: string | null): RuntimeModelSelection {
  // Auto's own id must not reach `model`, hence this test before the plain case.
  if (isMorphRouterModelId(modelId)) return { model: OPUS_MODEL_ID, modelRoutingPreset: 'morph' };
  return { model: toSelectionId(modelId) };
}

export function resolveSessionModelSelection(input: {
  explicitModel?: string | null;
  connectionDefaultModel?: string | null;
  factoryDefaultModel?: string | null;
}): SessionModelSelection {
  // `selectionId` keeps what was chosen, so for Auto it differs from `model`, which is the Opus
  // id.
  const select = (selectionId: string, source: SessionModelSelection['source']) => ({
    selectionId,
    source,
    ...resolveRuntimeModelSelection(selectionId),
  });
  const explicit = toSelectionId(input.explicitModel);
  if (explicit) return select(explicit, 'explicit');
  const connectionDefault = toSelectionId(input.connectionDefaultModel);
  if (connectionDefault) return select(connectionDefault, 'connection_default');
  return select(toSelectionId(input.factoryDefaultModel) ?? FACTORY_DEFAULT_MODEL, 'factory_default');
}

/** The options of a model picker: Auto leads the list exactly when both targets of routing are in it. */
export function getModelsWithAutoOption(models: readonly ModelSelectionOption[]): ModelSelectionOption[] {
  // Auto is taken out first, under its older ids too, so that it cannot appear twice.
  const options = models.filter((option) => !isMorphRouterModelId(getModelOptionId(option)));
  const canRoute = idsOfFamily(options, 'opus').length > 0 && idsOfFamily(options, 'sonnet').length > 0;
  return canRoute ? [MORPH_ROUTER_MODEL, ...options] : options;
}

/** Finds the one Opus and the one Sonnet in the free-form model list of a compatible connection. */
export function resolveClaudeModelRoutingTargets(
  models: readonly ModelSelectionOption[],
): ClaudeRoutingTargetResolution {
  const opus = idsOfFamily(models, 'opus');
  const sonnet = idsOfFamily(models, 'sonnet');
  const opusModel = opus.length === 1 ? opus[0] : undefined;
  const sonnetModel = sonnet.length === 1 ? sonnet[0] : undefined;
  if (opusModel && sonnetModel) return { ok: true, targets: { opusModel, sonnetModel } };
  // Ambiguity outranks absence: two Opus ids and no Sonnet give 'ambiguous_route_target'. A family
  // that did resolve is still reported in `targets`.
  return {
    ok: false,
    reason: opus.length > 1 || sonnet.length > 1 ? 'ambiguous_route_target' : 'missing_route_target',
    targets: { ...(opusModel && { opusModel }), ...(sonnetModel && { sonnetModel }) },
  };
}
