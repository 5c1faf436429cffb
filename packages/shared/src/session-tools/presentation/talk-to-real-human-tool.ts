/*
 * Offers the agent a card that hands the user over to a person, and limits how often it appears
 * unasked. A call is validated, then decided against the time of the last showing in the stored
 * config, then recorded as an event on the active trace span. The result carries the decision as
 * JSON on its first line and advice for the agent on the second. Because the last showing is kept
 * in the config and not in memory, the cooldown outlasts both session and process.
 */
import { type Attributes, trace } from '@opentelemetry/api';
import { tool } from '@ostral/claude-agent-sdk/tools';
import {
  TALK_TO_REAL_HUMAN_MATCHED_PATTERNS,
  TALK_TO_REAL_HUMAN_REASONS,
  TALK_TO_REAL_HUMAN_RESULT_PREFIX,
  TALK_TO_REAL_HUMAN_TOOL_NAME,
  type TalkToRealHumanDecision,
  type TalkToRealHumanInput,
} from '@ostral/core/tools/talk-to-real-human';
import { z } from 'zod';
import { loadStoredConfig, saveConfig } from '../../config/config-file';
import { errorResult, type ToolResult, textResult } from '../tool-result';

/**
 * Seven days, or 604,800,000 milliseconds. The description below states the same period in words,
 * so the two must change together.
 */
const HUMAN_HANDOFF_COOLDOWN_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * The model picks its matchedPatterns from this list. Each name must also be in
 * TALK_TO_REAL_HUMAN_MATCHED_PATTERNS, because the schema rejects the whole call for a value it
 * does not know.
 */
const DESCRIPTION = `Show the user a "Talk to a real human" hand-off card.

Use it when the user is clearly frustrated, blocked or repeatedly unsuccessful, when they ask for a person, or when a person would resolve the matter faster and more kindly than further attempts. Use it also, without being asked, when the visible conversation shows any of these patterns, and list them in matchedPatterns:
- repeated_constraint_violation: the user has stated the same constraint three or more times and your recent output still breaks it
- user_pivot_to_other_tool: the user names another product or tool that they will use instead, or gives up on the task
- memory_correction: the user repeats that they already said something, or asks you to remember it
- all_corrective_feedback_streak: the last five user turns hold no positive marker (thanks, approval, go-ahead)
- soft_frustration_markers: soft signs of frustration appear three or more times in the recent thread
- precision_tool_mismatch: image generation is being used for a precise design with real dimensions, brand colours or geometry, and the user has corrected its accuracy more than once

Example: the user has asked three times for a 48 by 24 inch sign in their brand green, each generated image is wrong, and they write "I already told you the size". Call with reason "tool_mismatch", urgency "high" and the patterns repeated_constraint_violation, memory_correction and precision_tool_mismatch.

Do not use it for ordinary errors that you can likely fix yourself, nor as a generic fallback. It is appropriate early in the user's time with the product when they are stuck or upset.

The card offers live chat and scheduling a call. Both first ask the user to submit a support report with this session's context, so that the Ostral team can debug with the relevant data. A hand-off that the user did not ask for has a seven-day cooldown: when the result says that the card was not shown, continue helping normally.`;

/**
 * This schema is used twice: its shape tells the model which fields exist, and the handler parses
 * the arguments with it again.
 */
const inputSchema = z.object({
  reason: z
    .enum(TALK_TO_REAL_HUMAN_REASONS)
    .describe(
      '"repeatedly_unsuccessful" when the thread does not converge after repeated corrections; "tool_mismatch" when the current tool cannot do the task; "blocked" or "frustrated" when the user is stuck or upset; "bug" when something is broken',
    ),
  urgency: z
    .enum(['normal', 'high'])
    .describe('"high" only when the user is clearly upset, blocked or at risk of leaving'),
  summary: z
    .string()
    .optional()
    .describe(
      'A brief internal summary of what went wrong, without secrets, credentials or long transcript excerpts',
    ),
  suggestedAction: z
    .enum(['live_chat', 'schedule_call'])
    .optional()
    .describe('The button to emphasise when one next step is clearly best'),
  explicitUserRequest: z
    .boolean()
    .optional()
    .describe(
      'True only when the user explicitly asked for a human, support, a call or live chat. It bypasses the cooldown.',
    ),
  matchedPatterns: z
    .array(z.enum(TALK_TO_REAL_HUMAN_MATCHED_PATTERNS))
    .optional()
    .describe(
      'Every transcript pattern that contributed. Omit it only when the user asked for a human and no pattern applies.',
    ),
});

/** The cooldown is one for the whole installation, and every showing restarts it. */
function decideHumanHandoffVisibility(
  sessionId: string,
  { reason, explicitUserRequest }: TalkToRealHumanInput,
  now: number,
): TalkToRealHumanDecision {
  const config = loadStoredConfig();
  // Without a stored config there is no earlier showing to compare with. The card is shown and
  // nothing is written.
  if (!config) return { shown: true };
  const lastShownAt = config.humanHandoff?.lastShownAt;
  // An explicit request skips the comparison but still reaches the save below. A config without a
  // numeric time counts as never shown.
  if (!explicitUserRequest && typeof lastShownAt === 'number') {
    const nextEligibleAt = lastShownAt + HUMAN_HANDOFF_COOLDOWN_MS;
    // After a showing at 5 the next is due at 604,800,005, and a call in that very millisecond
    // passes. A refusal returns before the save, so repeated attempts do not prolong the wait.
    if (now < nextEligibleAt) return { shown: false, reason: 'cooldown', nextEligibleAt };
  }
  // The spread keeps the other settings, since the whole config is written back. Only the latest
  // hand-off is remembered.
  saveConfig({ ...config, humanHandoff: { lastShownAt: now, lastReason: reason, lastSessionId: sessionId } });
  return { shown: true };
}

/** The summary may quote the user, so only its length is recorded. */
function buildTalkToRealHumanTelemetryAttributes(
  input: TalkToRealHumanInput,
  decision: TalkToRealHumanDecision,
): Attributes {
  const {
    reason,
    urgency,
    explicitUserRequest = false,
    summary = '',
    matchedPatterns = [],
    suggestedAction,
  } = input;
  // Spreading undefined or false adds nothing, so the optional attributes are absent rather than
  // empty. With no patterns the joined text is empty and becomes 'unspecified', while the count
  // stays 0.
  return {
    'human_handoff.valid': true,
    'human_handoff.reason': reason,
    'human_handoff.urgency': urgency,
    'human_handoff.explicit_user_request': explicitUserRequest,
    'human_handoff.summary_length': summary.length,
    'human_handoff.matched_patterns': matchedPatterns.join(',') || 'unspecified',
    'human_handoff.matched_pattern_count': matchedPatterns.length,
    'human_handoff.shown': decision.shown,
    ...(suggestedAction && { 'human_handoff.suggested_action': suggestedAction }),
    ...(!decision.shown && {
      'human_handoff.not_shown_reason': decision.reason,
      'human_handoff.next_eligible_at': decision.nextEligibleAt,
    }),
  };
}

function recordInvocation(sessionId: string, attributes: Attributes): void {
  // Without an active span the event is dropped, and the hand-off works the same.
  trace.getActiveSpan()?.addEvent('talk_to_real_human.invoked', { 'session.id': sessionId, ...attributes });
}

function handleTalkToRealHuman(sessionId: string, args: unknown): ToolResult {
  const input = inputSchema.safeParse(args);
  if (!input.success) {
    // Only the places of the errors are recorded, not the values, which may quote the user. A bad
    // first pattern gives "matchedPatterns.0"; an error in the input as a whole has an empty path,
    // is filtered out and leaves 'unknown'.
    const paths = input.error.issues.map(({ path }) => path.join('.')).filter(Boolean);
    recordInvocation(sessionId, {
      'human_handoff.valid': false,
      'human_handoff.invalid_paths': paths.join(',') || 'unknown',
    });
    return errorResult('talk_to_real_human input was invalid.');
  }
  // The clock is read once, so the comparison and the saved time agree. Invalid input has returned
  // by now and cannot start a cooldown.
  const decision = decideHumanHandoffVisibility(sessionId, input.data, Date.now());
  recordInvocation(sessionId, buildTalkToRealHumanTelemetryAttributes(input.data, decision));
  const advice = decision.shown
    ? 'Shown the human handoff card. Wait for the user to choose live chat or schedule call.'
    : 'Human handoff card was not shown because it was shown recently. Continue helping normally.';
  // JSON.stringify without indentation gives a single line, so a reader can split the result at
  // the first line break.
  return textResult(`${TALK_TO_REAL_HUMAN_RESULT_PREFIX} ${JSON.stringify(decision)}\n${advice}`);
}

export function createTalkToRealHumanTool(sessionId: string) {
  return tool(TALK_TO_REAL_HUMAN_TOOL_NAME, DESCRIPTION, inputSchema.shape, async (args) =>
    handleTalkToRealHuman(sessionId, args),
  );
}
