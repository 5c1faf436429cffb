/*
 * Works out which Opus and Sonnet a connection lets routing choose between, and which model a turn
 * runs on when routing leaves it alone. The base model comes from the session's choice, the
 * connection's default or the factory default. isMorphEligibleBaseModel then compares that base
 * with the targets, normalizing the base ids first so that differently written ids of one model
 * still match.
 */
import { isNativeAnthropicKeyAuthType } from '@ostral/core/llm-connections/auth-types';
import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import type { LlmAuthType, LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  FACTORY_DEFAULT_MODEL,
  normalizeModelId,
  OPUS_MODEL_ID,
  SONNET_MODEL_ID,
} from '@ostral/core/models/model-registry';
import {
  type ClaudeModelRoutingTargets,
  type ClaudeRoutingTargetResolution,
  resolveClaudeModelRoutingTargets,
  resolveSessionModelSelection,
} from '@ostral/core/models/model-selection';

const NATIVE_CLAUDE_ROUTING_TARGETS = { opusModel: OPUS_MODEL_ID, sonnetModel: SONNET_MODEL_ID };
const NATIVE_AUTH_TYPES: readonly LlmAuthType[] = ['managed', 'api_key', 'oauth'];
const NATIVE_KEY_MORPH_SONNET_CONTEXT_WINDOW = 1_000_000;
const STANDARD_MORPH_SONNET_CONTEXT_WINDOW = 200_000;

type RoutingTargetResolution =
  | ClaudeRoutingTargetResolution
  | { ok: false; reason: 'not_supported_connection'; targets: ClaudeModelRoutingTargets };

/** What a turn runs on when routing does not move it. */
export interface RoutingBaseModel {
  model: string;
  advisorModel?: string;
}

/** The one Opus and the one Sonnet that routing chooses between on a connection. */
export function resolveConnectionMorphRoutingTargets(connection?: LlmConnection): RoutingTargetResolution {
  if (connection?.providerType === 'anthropic' && NATIVE_AUTH_TYPES.includes(connection.authType)) {
    return { ok: true, targets: NATIVE_CLAUDE_ROUTING_TARGETS };
  }
  // These connections name their own models, so the targets are looked up in that list, and a
  // missing list counts as an empty one.
  if (connection?.providerType === 'anthropic_compat' && connection.authType === 'api_key_with_endpoint') {
    return resolveClaudeModelRoutingTargets(connection.models ?? []);
  }
  // The empty targets match no base model, because a normalized id never equals undefined.
  return { ok: false, reason: 'not_supported_connection', targets: {} };
}

export function resolveBaseRuntimeModelForRouting(
  session: { model?: string; advisorModel?: string },
  connection?: LlmConnection,
): RoutingBaseModel {
  const { selectionId, source } = resolveSessionModelSelection({
    explicitModel: session.model,
    connectionDefaultModel: connection?.defaultModel,
    factoryDefaultModel: FACTORY_DEFAULT_MODEL,
  });
  const model = normalizeModelId(resolveModelOn(connection, selectionId) ?? OPUS_MODEL_ID);
  // The stored advisor goes with a model the session chose itself. When the model is a default,
  // the advisor is left out even if the session still has one.
  return source === 'explicit' && session.advisorModel
    ? { model, advisorModel: normalizeModelId(session.advisorModel) }
    : { model };
}

/** Plain Opus, or Sonnet advised by Opus. */
export function isMorphEligibleBaseModel(
  base: RoutingBaseModel,
  targets: ClaudeModelRoutingTargets,
): boolean {
  const model = normalizeModelId(base.model);
  if (!base.advisorModel) return model === targets.opusModel;
  // Opus advised by Opus fails here: with an advisor present, the model itself has to be the
  // Sonnet target.
  return model === targets.sonnetModel && normalizeModelId(base.advisorModel) === targets.opusModel;
}

export function resolveMorphSonnetContextWindowBeforeCompaction(connection?: LlmConnection): number {
  // The auth type alone decides: 1,000,000 tokens for a native key, 200,000 for the rest,
  // including no connection.
  return isNativeAnthropicKeyAuthType(connection?.authType)
    ? NATIVE_KEY_MORPH_SONNET_CONTEXT_WINDOW
    : STANDARD_MORPH_SONNET_CONTEXT_WINDOW;
}
