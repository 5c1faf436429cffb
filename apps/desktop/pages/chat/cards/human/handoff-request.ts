/*
 * Reads an offer of human help from a finished tool call, and words the report that the user
 * starts from. Input values outside the known sets fall back to a default instead of rejecting the
 * call.
 */
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { matchesToolName } from '@ostral/core/tools/qualified-tool-name';
import {
  TALK_TO_REAL_HUMAN_REASONS,
  TALK_TO_REAL_HUMAN_RESULT_PREFIX,
  TALK_TO_REAL_HUMAN_TOOL_NAME,
  type TalkToRealHumanInput,
} from '@ostral/core/tools/talk-to-real-human';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { ToolCall } from '../tool-card';

export type HandoffRequest = Pick<TalkToRealHumanInput, 'reason' | 'urgency' | 'summary'>;

/**
 * The `Record` type demands a label for each reason, so a new reason without one does not compile.
 */
const REASON_LABELS: Record<HandoffRequest['reason'], string> = {
  blocked: 'Blocked',
  frustrated: 'Frustrated',
  repeatedly_unsuccessful: 'Repeatedly unsuccessful',
  tool_mismatch: 'Wrong tool for the job',
  bug: 'Bug',
  confusing_behavior: 'Confusing behavior',
  account: 'Account',
  billing: 'Billing',
  other: 'Other',
};

/** The tool declines an offer that follows another too closely, so only its result says whether there is a card. */
export function parseHandoffCall({ toolUse: { name, input }, result }: ToolCall): HandoffRequest | null {
  if (!matchesToolName(name, TALK_TO_REAL_HUMAN_TOOL_NAME) || !result || result.is_error) return null;
  // The decision is the text after the prefix, and it is empty when the prefix is absent. Only an
  // explicit `shown: false` in it hides the card.
  const [, decision = ''] = toolResultText(result).split(TALK_TO_REAL_HUMAN_RESULT_PREFIX);
  if (parseJsonObject(decision)?.shown === false) return null;
  // An unknown reason such as `angry` becomes `other`, and any urgency except `high` becomes
  // `normal`.
  return {
    reason: TALK_TO_REAL_HUMAN_REASONS.find((reason) => reason === input.reason) ?? 'other',
    urgency: input.urgency === 'high' ? 'high' : 'normal',
    summary: trimmedText(input.summary),
  };
}

export function defaultDescription({ summary, reason, urgency }: HandoffRequest): string {
  // Without a summary, `bug` and `high` give `Human handoff requested. Reason: Bug. Urgency:
  // high.`
  return summary ?? `Human handoff requested. Reason: ${REASON_LABELS[reason]}. Urgency: ${urgency}.`;
}
