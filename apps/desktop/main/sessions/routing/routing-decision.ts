/*
 * Decides for one turn whether it stays on its base model or moves to Sonnet, and builds the note
 * about it for the user's message. `selectMorphModelForTurn` goes through the local reasons to
 * stay first and asks the backend only when none applies. Each outcome is a `ModelRoutingDecision`
 * with a reason, and `buildMorphRoutingPresentation` uses that reason to tell whether the user
 * sees a note. Nothing is kept between turns.
 */
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { ModelRoutingPresentation } from '@ostral/core/transcript/user-presentation';
import type { BackendFetch } from '../../backend/backend-fetch';
import { type BackendRouterDecision, fetchBackendRouterDecision } from './backend-router';
import { buildMorphRouterInput } from './router-input';
import {
  collectTurnRoutingSignals,
  type LocalRoutingBlockReason,
  localRoutingBlockReason,
  type RoutingTurnContext,
} from './routing-signals';
import {
  isMorphEligibleBaseModel,
  type RoutingBaseModel,
  resolveConnectionMorphRoutingTargets,
  resolveMorphSonnetContextWindowBeforeCompaction,
} from './routing-targets';

/** Turns that are never routed; the user needs no note about them. */
const SILENT_REASONS = ['disabled', 'automation', 'heartbeat', 'slash_command'] as const;

type RoutingReason =
  | (typeof SILENT_REASONS)[number]
  | BackendRouterDecision['reason']
  | LocalRoutingBlockReason
  | 'attachments'
  | 'backend_error'
  | 'backend_unavailable'
  | 'ineligible_model'
  | 'not_supported_connection'
  | 'ambiguous_route_target'
  | 'missing_route_target';

export interface ModelRoutingDecision extends RoutingBaseModel {
  /** "morph" is a turn that was moved to Sonnet. */
  source: 'base' | 'morph';
  /**
   * "skipped" means that there is no verdict, whether the router was not asked or its answer
   * failed to come. A verdict to stay is "use_base".
   */
  action: BackendRouterDecision['action'] | 'skipped';
  reason: RoutingReason;
  difficulty?: string;
  /**
   * Set once the backend step has run, also when it gave nothing.
   */
  latencyMs?: number;
  /**
   * Set here only for a turn that moves, since Sonnet may need another limit than the base model.
   */
  contextWindowBeforeCompaction?: number;
}

export interface RoutingRequest {
  enabled: boolean;
  connection?: LlmConnection;
  baseModel: RoutingBaseModel;
  backendFetch?: BackendFetch;
  userText: string;
  attachmentCount: number;
  modelContextBlockCount: number;
  turnContext: RoutingTurnContext;
  isAutomationSession: boolean;
  isHeartbeatSession: boolean;
  isSlashInvocation: boolean;
}

export function baseDecision(base: RoutingBaseModel, reason: RoutingReason): ModelRoutingDecision {
  return { ...base, source: 'base', action: 'skipped', reason };
}

/** Reads the session's state before its first wait. A failing backend leaves the turn on its base model. */
export async function selectMorphModelForTurn(request: RoutingRequest): Promise<ModelRoutingDecision> {
  const { baseModel, backendFetch, connection, userText, turnContext } = request;
  const stay = (reason: RoutingReason) => baseDecision(baseModel, reason);
  // The first guard that applies names the reason, and the reason decides about the note. A
  // heartbeat session with routing turned off gives 'disabled', not 'heartbeat'.
  if (!request.enabled) return stay('disabled');
  if (!backendFetch) return stay('backend_unavailable');
  const resolution = resolveConnectionMorphRoutingTargets(connection);
  if (!resolution.ok) return stay(resolution.reason);
  if (request.isAutomationSession) return stay('automation');
  if (request.isHeartbeatSession) return stay('heartbeat');
  if (request.isSlashInvocation) return stay('slash_command');
  if (request.attachmentCount > 0) return stay('attachments');
  if (!isMorphEligibleBaseModel(baseModel, resolution.targets)) return stay('ineligible_model');

  // The same window serves the local check and the decision, so a turn is measured against the
  // limit it would then run with.
  const sonnetWindow = resolveMorphSonnetContextWindowBeforeCompaction(connection);
  const signals = collectTurnRoutingSignals(userText, turnContext);
  const blockReason = localRoutingBlockReason(signals, sonnetWindow);
  // Returns before the input is built, so nothing of such a turn is sent to the router.
  if (blockReason) return stay(blockReason);

  const input = buildMorphRouterInput(userText, request.modelContextBlockCount, turnContext, signals);
  const startedAt = Date.now();
  const answer = await fetchBackendRouterDecision(backendFetch, input, 'balanced');
  const latencyMs = Date.now() - startedAt;
  // The time is kept on failure too, which tells a quick refusal from a timeout.
  if (!answer) return { ...stay('backend_error'), latencyMs };

  const { action, reason, difficulty } = answer;
  // A null `difficulty` is left out altogether, as the decision's field is a string or absent.
  const verdict = { action, reason, latencyMs, ...(difficulty && { difficulty }) };
  if (action === 'use_base') return { ...baseModel, source: 'base', ...verdict };
  // The base model is not spread in here, so its advisor model does not come along.
  return {
    model: resolution.targets.sonnetModel,
    source: 'morph',
    contextWindowBeforeCompaction: sonnetWindow,
    ...verdict,
  };
}

/** The note on the user's message. */
export function buildMorphRoutingPresentation(
  base: RoutingBaseModel,
  decision: ModelRoutingDecision,
): ModelRoutingPresentation | undefined {
  const { action, reason, difficulty, latencyMs } = decision;
  // Comes from the reason alone, so a new reason leads to a note unless it is added to
  // `SILENT_REASONS`.
  if (SILENT_REASONS.some((silent) => silent === reason)) return undefined;
  return withoutUndefined({
    provider: 'morph',
    action,
    reason,
    selectedModel: decision.model,
    selectedAdvisorModel: decision.advisorModel,
    baseModel: base.model,
    baseAdvisorModel: base.advisorModel,
    difficulty,
    latencyMs,
  });
}
