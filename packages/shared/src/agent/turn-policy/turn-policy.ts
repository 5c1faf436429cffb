/** Turn policies run in shadow mode: they change nothing the agent does, and reach only telemetry. */
import { type Attributes, trace } from '@opentelemetry/api';
import { isRecord } from '@ostral/core/json/is-record';
import { debug } from '../../logging/debug';
import {
  buildClassificationInput,
  type ClassificationInput,
  type TurnPolicyContext,
} from './classification-input';
import { buildVisionTelemetryAttributes, classifyVisionGroundingCandidate } from './vision-grounding';

/**
 * Links the tools to the policies: a call counts as evidence only for policies that list the
 * family its name maps to.
 */
type EvidenceFamily = 'browser_visual' | 'document_context' | 'local_file_context';

interface Policy {
  id: string;
  mode: 'shadow';
  evidenceFamilies: EvidenceFamily[];
}

/**
 * A policy that was triggered for this turn, with the evidence seen for it so far.
 */
interface Decision extends Policy {
  triggerReason: string;
  observedEvidence: Set<EvidenceFamily>;
}

export interface TurnPolicyState {
  decisions: Decision[];
  /**
   * The union of the sets in `decisions`, so it stays empty while no policy is triggered.
   */
  observedEvidence: Set<EvidenceFamily>;
  policyTelemetryAttributes: Attributes;
}

/**
 * A policy is triggered when `classify` gives a reason. `buildAttributes` runs in either case, so
 * its figures also cover turns without a decision.
 */
const POLICIES: (Policy & {
  classify(input: ClassificationInput): string | undefined;
  buildAttributes(input: ClassificationInput): Attributes;
})[] = [
  {
    id: 'vision_grounding_candidate',
    mode: 'shadow',
    evidenceFamilies: ['browser_visual', 'document_context', 'local_file_context'],
    classify: classifyVisionGroundingCandidate,
    buildAttributes: buildVisionTelemetryAttributes,
  },
];

/**
 * Matched on the tool name alone, and one name can fit several families: `browser_ocr` counts as
 * both `browser_visual` and `local_file_context`. The patterns carry no `g` flag, which would make
 * `test` remember its position between calls.
 */
const TURN_POLICY_TOOL_CAPABILITIES: [EvidenceFamily, RegExp][] = [
  ['browser_visual', /^(mcp__chrome-browser__|mcp__playwright__|browser_)|screenshot/i],
  ['local_file_context', /view_image|ocr/i],
  ['document_context', /^mcp__google-(drive|docs|sheets|slides)__/i],
];

export function createTurnPolicyState({
  prompt,
  context,
}: {
  prompt: string;
  context?: TurnPolicyContext;
}): TurnPolicyState {
  const input = buildClassificationInput(prompt, context);
  const state: TurnPolicyState = {
    decisions: [],
    observedEvidence: new Set(),
    policyTelemetryAttributes: {},
  };
  // The two functions are split off so that a stored decision holds only data. Attributes of all
  // policies share one object, where a later policy overwrites an equal key.
  for (const { classify, buildAttributes, ...policy } of POLICIES) {
    const triggerReason = classify(input);
    if (triggerReason) state.decisions.push({ ...policy, triggerReason, observedEvidence: new Set() });
    Object.assign(state.policyTelemetryAttributes, buildAttributes(input));
  }
  return state;
}

/**
 * Does nothing when no triggered policy asks for the family. The sets absorb repeats, so ten
 * screenshots leave one entry.
 */
function recordPolicyEvidence(state: TurnPolicyState, family: EvidenceFamily): void {
  for (const decision of state.decisions.filter(({ evidenceFamilies }) =>
    evidenceFamilies.includes(family),
  )) {
    decision.observedEvidence.add(family);
    state.observedEvidence.add(family);
  }
}

export function recordTurnPolicyToolBatch(
  state: TurnPolicyState,
  toolCalls: { tool_name: string; tool_response?: unknown }[],
): void {
  for (const { tool_name: toolName, tool_response: response } of toolCalls) {
    // Both spellings of the error flag are honoured, and a failed call is no evidence. A call
    // without a response counts as successful.
    if (isRecord(response) && (response.isError === true || response.is_error === true)) continue;
    for (const [family, pattern] of TURN_POLICY_TOOL_CAPABILITIES) {
      if (pattern.test(toolName)) recordPolicyEvidence(state, family);
    }
  }
}

export function buildTurnPolicyTelemetryAttributes({
  decisions,
  observedEvidence,
  policyTelemetryAttributes,
}: TurnPolicyState): Attributes {
  // Gives `id:value` pairs split by commas, or an empty string without decisions. Families inside
  // one pair are joined by `|`, so they cannot be taken for the next policy.
  const byPolicy = (describe: (decision: Decision) => string) =>
    decisions.map((decision) => `${decision.id}:${describe(decision)}`).join(',');
  return {
    'turn_policy.triggered': decisions.length > 0,
    'turn_policy.ids': decisions.map(({ id }) => id).join(','),
    'turn_policy.modes': byPolicy(({ mode }) => mode),
    'turn_policy.trigger_reasons': byPolicy(({ triggerReason }) => triggerReason),
    'turn_policy.observed_evidence': [...observedEvidence].join(','),
    'turn_policy.observed_evidence_by_policy': byPolicy((decision) =>
      [...decision.observedEvidence].join('|'),
    ),
    ...policyTelemetryAttributes,
  };
}

export function recordTurnPolicyTelemetry(
  state: TurnPolicyState,
  eventName: 'turn_policy.classified' | 'turn_policy.tool_batch_recorded',
): void {
  const attributes = buildTurnPolicyTelemetryAttributes(state);
  // The event keeps the state at this moment, while the attributes on the span are overwritten by
  // the next call. Without an active span nothing is recorded.
  trace.getActiveSpan()?.addEvent(eventName, attributes).setAttributes(attributes);
  if (state.decisions.length > 0) debug(`[turn-policy] ${eventName} ${JSON.stringify(attributes)}`);
}
