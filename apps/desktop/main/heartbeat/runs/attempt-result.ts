/*
 * Judges a finished attempt: whether it succeeded, whether it may be repeated and what to report.
 * Errors thrown outside a session's own ending are first given the same outcome shape, so the
 * other functions treat both alike.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { SessionTerminalOutcome } from '../../sessions/session-events';

export interface HeartbeatAttemptResult {
  attempt: number;
  /** Absent when the session could not be created. */
  sessionId: string | undefined;
  outcome: SessionTerminalOutcome;
  /**
   * Also true when the transcript could not be read, which then rules out a repeat.
   */
  toolUseStarted: boolean;
  sideEffects: string[];
}

export function errorToTerminalOutcome(
  error: unknown,
  workspaceId: string,
  sessionId = 'heartbeat-session-not-created',
): SessionTerminalOutcome {
  const message = toErrorMessage(error);
  return {
    sessionId,
    workspaceId,
    label: HEARTBEAT_SESSION_LABEL,
    reason: 'error',
    producedFinalAssistant: false,
    errorCode: error instanceof Error ? error.name : undefined,
    errorMessage: message,
    errorOriginalError: message,
  };
}

export function heartbeatAttemptSucceeded({ outcome }: HeartbeatAttemptResult): boolean {
  // A session that completes without a final answer counts as failed.
  return outcome.reason === 'complete' && outcome.producedFinalAssistant;
}

/** Null for an attempt that failed without a trace, which is the only kind that is safe to repeat. */
export function retryBlockedReason({
  outcome,
  toolUseStarted,
  sideEffects,
}: HeartbeatAttemptResult): string | null {
  // The user's stop must not start it again.
  if (outcome.reason === 'interrupted') return 'interrupted';
  // The first match wins, so an attempt that both answered and used a tool gives
  // 'assistant_output'.
  if (outcome.producedFinalAssistant) return 'assistant_output';
  if (toolUseStarted) return 'tool_use_started';
  return sideEffects.length > 0 ? 'durable_side_effect' : null;
}

export function heartbeatOutcomeDescription({
  errorMessage,
  errorTitle,
  reason,
}: SessionTerminalOutcome): string {
  const fallback =
    reason === 'complete'
      ? 'Heartbeat session completed without a final assistant response'
      : `Heartbeat session ended with ${reason}`;
  // An empty message or title falls through as well. With neither, reason 'error' gives "Heartbeat
  // session ended with error".
  return errorMessage || errorTitle || fallback;
}

export function heartbeatAttemptError({ attempt, sessionId, outcome }: HeartbeatAttemptResult): Error {
  // Attempt 2 in session abc adds " (session abc, attempt 2)"; without a session nothing is added.
  const where = sessionId ? ` (session ${sessionId}, attempt ${attempt})` : '';
  return new Error(`${heartbeatOutcomeDescription(outcome)}${where}`);
}
