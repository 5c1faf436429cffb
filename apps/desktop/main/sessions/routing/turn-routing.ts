/*
 * Connects the routing decision to the turn of a session in two steps. The first reads the base
 * model, the usage and the signals from the session and starts the decision; the second puts the
 * settled decision on the agent. In between, the caller awaits decisionPromise, since the second
 * step takes the decision itself. A routing failure ends as a decision for the base model, so the
 * turn can still go ahead.
 */
import type { Attributes } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isMorphRouterModelId } from '@ostral/core/models/model-registry';
import { pickDefined } from '@ostral/core/records/pick';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { ModelRoutingPresentation } from '@ostral/core/transcript/user-presentation';
import type { Logger } from '@ostral/shared/logging/logger';
import type { SessionRuntimeAgent } from '../../session-runtime/session-runtime-agent';
import type { SessionInstance } from '../session-instance';
import { sessionKind } from '../session-kind';
import {
  baseDecision,
  buildMorphRoutingPresentation,
  type ModelRoutingDecision,
  type RoutingRequest,
  selectMorphModelForTurn,
} from './routing-decision';
import type { RoutingUsage } from './routing-signals';
import { type RoutingBaseModel, resolveBaseRuntimeModelForRouting } from './routing-targets';

/**
 * The base model and the usage are kept beside the promise, so that the presentation and the
 * telemetry describe what the decision was based on, even if the session has changed meanwhile.
 */
export interface SessionTurnModelRouting {
  baseModel: RoutingBaseModel;
  usage?: RoutingUsage;
  /** Never rejects. */
  decisionPromise: Promise<ModelRoutingDecision>;
}

/**
 * The part of the request that belongs to the message being sent. Everything else is read from the
 * session when the decision starts.
 */
type TurnFacts = Pick<
  RoutingRequest,
  | 'connection'
  | 'backendFetch'
  | 'userText'
  | 'attachmentCount'
  | 'modelContextBlockCount'
  | 'isSlashInvocation'
>;

function routingUsageFromSession({
  tokenUsage,
  debugDiagnostics,
}: SessionInstance): RoutingUsage | undefined {
  const stored =
    tokenUsage && pickDefined(tokenUsage, ['inputTokens', 'cacheReadTokens', 'cacheCreationTokens']);
  // Diagnostics win over the stored counts field by field. With 100 input and 40 cache read tokens
  // stored, and diagnostics that hold only 120 input tokens, the result is 120 and 40. With
  // neither source the usage is undefined.
  return debugDiagnostics?.usage ? { ...stored, ...debugDiagnostics.usage } : stored;
}

/** Starts the decision without waiting, so that the router's latency hides behind the creation of the agent. */
export function startSessionTurnModelRouting(
  session: SessionInstance,
  turn: TurnFacts,
  log: Logger,
): SessionTurnModelRouting {
  const baseModel = resolveBaseRuntimeModelForRouting(session, turn.connection);
  const usage = routingUsageFromSession(session);
  // Routing is enabled by the model id the session holds, or by the connection's default when the
  // session has none or an empty one. The resolved base model cannot serve for this test, as it
  // names what runs when routing stays out.
  const decisionPromise = selectMorphModelForTurn({
    ...turn,
    baseModel,
    enabled: isMorphRouterModelId(session.model || turn.connection?.defaultModel),
    isAutomationSession: Boolean(session.triggeredBy?.automationId),
    isHeartbeatSession: sessionKind(session) === 'heartbeat',
    turnContext: {
      ...pickDefined(session, [
        'entries',
        'progressNext',
        'currentStatus',
        'pendingUserActionRequests',
        'backgroundTasks',
        'compactionCount',
      ]),
      sessionSummary: session.description,
      activeAuthServerCount: session.activeAuthAnchorToolUseIdsByServer.size,
      pendingBrowserWait: Boolean(session.pendingBrowserWait),
      usage,
    },
  }).catch((error: unknown) => {
    log.warn(`Model routing failed before dispatch; using base model (${toErrorMessage(error)})`);
    // The rejection becomes an ordinary decision here, so whoever awaits the promise needs no
    // error path of its own.
    return baseDecision(baseModel, 'backend_error');
  });
  return { baseModel, usage, decisionPromise };
}

function buildModelRoutingTelemetryAttributes(
  decision: ModelRoutingDecision,
  usage: RoutingUsage | undefined,
  compactionCount: number,
): Attributes {
  // Absent values are dropped instead of being sent as undefined. A turn without usage, for
  // example, has none of the token attributes but still reports its compaction count.
  return withoutUndefined({
    'model_router.source': decision.source,
    'model_router.action': decision.action,
    'model_router.reason': decision.reason,
    'model_router.selected_model': decision.model,
    'model_router.advisor_model': decision.advisorModel,
    'model_router.difficulty': decision.difficulty,
    'model_router.latency_ms': decision.latencyMs,
    'model_router.context_window_before_compaction': decision.contextWindowBeforeCompaction,
    'model_router.input_tokens': usage?.inputTokens,
    'model_router.cache_read_tokens': usage?.cacheReadTokens,
    'model_router.cache_creation_tokens': usage?.cacheCreationTokens,
    'model_router.context_input_tokens': usage?.contextInputTokens,
    'model_router.context_max_tokens': usage?.contextMaxTokens,
    'model_router.compaction_count': compactionCount,
  });
}

/** The agent keeps these settings until the next turn applies its own decision. */
export function applySessionTurnModelRouting(
  session: SessionInstance,
  agent: SessionRuntimeAgent,
  routing: SessionTurnModelRouting,
  decision: ModelRoutingDecision,
): { presentation?: ModelRoutingPresentation; telemetryAttributes: Attributes } {
  // The agent outlives the turn and may already be on the chosen model, in which case no switch is
  // prepared.
  if (agent.getModel() !== decision.model) agent.prepareModelSwitch(decision.model, session.effort);
  // A decision without a window of its own falls back to the session's setting, which also
  // replaces a window left by an earlier routed turn.
  agent.setContextWindowBeforeCompaction(
    decision.contextWindowBeforeCompaction ?? session.contextWindowBeforeCompaction,
  );
  // Called even when the decision has no advisor, because the advisor of the previous turn would
  // otherwise stay in force.
  agent.setAdvisorModel(decision.advisorModel);
  return {
    presentation: buildMorphRoutingPresentation(routing.baseModel, decision),
    telemetryAttributes: buildModelRoutingTelemetryAttributes(
      decision,
      routing.usage,
      session.compactionCount,
    ),
  };
}
