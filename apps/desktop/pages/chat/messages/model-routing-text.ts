/*
 * Puts into words how a message was routed to a model: a short label for the line below the
 * bubble, and a tooltip with the details. Both look the reason up in one table, and both still
 * give a text for a reason that is not in it.
 */
import { getModelShortName } from '@ostral/core/models/model-names';
import { toDisplayTitle } from '@ostral/core/tools/tool-display-names';
import type { ModelRoutingPresentation } from '@ostral/core/transcript/user-presentation';

/**
 * `text` completes the tooltip's "Reason:" sentence. `short` is used by the label only when the
 * action is `skipped`, and `isFallback` only when no earlier case of the label applies.
 */
const REASONS: Record<string, { text: string; short?: string; isFallback?: true }> = {
  attachments: { short: 'Attachment', text: 'attachments are kept on the base model' },
  context_pressure: {
    short: 'Full context',
    text: 'the conversation context is too full for the Sonnet guardrail',
  },
  recent_context_window_error: {
    short: 'Recent context error',
    text: 'a recent context-window error kept the turn on the base model',
  },
  unsafe_turn_context: {
    short: 'Sensitive flow',
    text: 'a sensitive browser, auth, or financial flow kept the turn on the base model',
  },
  ambiguous_route_target: {
    short: 'Ambiguous route',
    text: 'the connection has more than one possible Sonnet target',
  },
  backend_unavailable: { short: 'Backend unavailable', text: 'the routing backend was unavailable' },
  ineligible_model: {
    short: 'Ineligible model',
    text: 'the selected base model is not eligible for Morph routing',
  },
  missing_route_target: {
    short: 'Missing route target',
    text: 'the connection is missing a Sonnet route target',
  },
  not_supported_connection: {
    short: 'Unsupported connection',
    text: 'this connection does not support Morph routing',
  },
  backend_error: { isFallback: true, text: 'the routing backend returned an error' },
  missing_api_key: { isFallback: true, text: 'the Morph API key is not configured' },
  router_error: { isFallback: true, text: 'Morph returned a router error' },
  classified_easy: { text: 'Morph classified the turn as easy' },
  classified_medium: { text: 'Morph classified the turn as medium' },
  classified_hard: { text: 'Morph classified the turn as hard' },
  needs_info: { text: 'Morph decided the turn needs more information' },
};

export function modelRoutingLabel({
  action,
  reason,
  difficulty,
  selectedModel,
}: ModelRoutingPresentation): string {
  const model = getModelShortName(selectedModel);
  // An unknown reason has neither field, so it ends at "Morph kept" unless the difficulty or the
  // action decides first.
  const { short, isFallback } = REASONS[reason] ?? {};
  // The order matters, as a difficulty wins over every action and reason. Without one, `skipped`
  // with `attachments` gives "Morph -> Attachment -> " and the model, while the same reason under
  // another action that does not route gives "Morph kept " and the model.
  if (difficulty) return `Morph -> ${toDisplayTitle(difficulty)} -> ${model}`;
  if (action === 'route_to_sonnet') return `Morph -> ${model}`;
  if (action === 'skipped' && short) return `Morph -> ${short} -> ${model}`;
  return isFallback ? `Morph fallback -> ${model}` : `Morph kept ${model}`;
}

export function modelRoutingTooltip(routing: ModelRoutingPresentation): string {
  const { action, reason, difficulty, latencyMs } = routing;
  // A missing difficulty or latency leaves a falsy item, which the filter drops. The latency is
  // compared with undefined, so that 0 ms is still told. An unknown reason appears as its raw
  // code.
  return [
    `Morph ${action === 'route_to_sonnet' ? 'routed this turn to' : 'kept this turn on'} ${getModelShortName(routing.selectedModel)}.`,
    `Base model: ${getModelShortName(routing.baseModel)}.`,
    `Reason: ${REASONS[reason]?.text ?? reason}.`,
    difficulty && `Difficulty: ${difficulty}.`,
    latencyMs !== undefined && `Routing latency: ${latencyMs} ms.`,
  ]
    .filter(Boolean)
    .join(' ');
}
