/**
 * Defines the vocabulary of one tool: its name, the prefix of its result, and the types of its
 * input and of the decision it returns.
 */
export const TALK_TO_REAL_HUMAN_TOOL_NAME = 'talk_to_real_human';

/** The tool's result is this prefix, a space and the JSON of a `TalkToRealHumanDecision`. */
export const TALK_TO_REAL_HUMAN_RESULT_PREFIX = 'talk_to_real_human_result:';

/**
 * The `reason` type is derived from this list, so a value added here is allowed there too.
 */
export const TALK_TO_REAL_HUMAN_REASONS = [
  'blocked',
  'frustrated',
  'repeatedly_unsuccessful',
  'tool_mismatch',
  'bug',
  'confusing_behavior',
  'account',
  'billing',
  'other',
] as const;

export const TALK_TO_REAL_HUMAN_MATCHED_PATTERNS = [
  'repeated_constraint_violation',
  'user_pivot_to_other_tool',
  'memory_correction',
  'all_corrective_feedback_streak',
  'soft_frustration_markers',
  'precision_tool_mismatch',
] as const;

export interface TalkToRealHumanInput {
  reason: (typeof TALK_TO_REAL_HUMAN_REASONS)[number];
  urgency: 'normal' | 'high';
  summary?: string;
  /** The button that the card emphasises. */
  suggestedAction?: 'live_chat' | 'schedule_call';
  explicitUserRequest?: boolean;
  matchedPatterns?: (typeof TALK_TO_REAL_HUMAN_MATCHED_PATTERNS)[number][];
}

/**
 * Check `shown` first: `reason` and `nextEligibleAt` exist only when it is false.
 */
export type TalkToRealHumanDecision =
  { shown: true } | { shown: false; reason: 'cooldown'; nextEligibleAt: number };
