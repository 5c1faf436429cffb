import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import type { SessionTerminalOutcome } from '../session-events';

export type TerminalReason = SessionTerminalOutcome['reason'];

const TURN_OUTPUT_EVENTS: ReadonlySet<AgentEvent['type']> = new Set([
  'text_delta',
  'text_complete',
  'tool_start',
  'tool_result',
  'compact_boundary',
  'error',
  'typed_error',
]);

function isTurnOutputEvent(event: AgentEvent): boolean {
  return TURN_OUTPUT_EVENTS.has(event.type);
}

function isAgentErrorEvent(event: AgentEvent): event is AgentEventOf<'error' | 'typed_error'> {
  return event.type === 'error' || event.type === 'typed_error';
}

/** The words alone do not make an error a stop: a dropped connection is "aborted" too. */
export function isAbortLikeAgentError(event: AgentEvent): boolean {
  if (!isAgentErrorEvent(event)) return false;
  const texts =
    event.type === 'error'
      ? [event.message]
      : [event.error.message, event.error.title, event.error.originalError];
  return /aborted|AbortError/.test(texts.join(' '));
}

/** An idle report that comes before the engine has begun the turn is left over from the one before. */
export function getTerminalTurnReason(event: AgentEvent, hasBegun: boolean): TerminalReason | undefined {
  if (isAgentErrorEvent(event)) return 'error';
  return event.type === 'session_state' && event.state === 'idle' && hasBegun ? 'complete' : undefined;
}

export function interruptedByFromStopCause(
  cause: StopCause | undefined,
): NonNullable<SessionTerminalOutcome['interruptedBy']> {
  if (cause === 'user_stop') return 'user_stop';
  return cause === 'silent_stop' || cause === 'superseded' ? 'silent_stop' : 'runtime';
}

/** What the engine has put out during one turn. */
export class TurnOutputTracker {
  private sawOutput = false;
  private endsInFinalText = false;
  private hasReportedEnd = false;
  private readonly pendingToolStarts = new Set<string>();

  observe(event: AgentEvent): void {
    // The engine gives the usage once more when it has ended its work. Until then its stop hooks may be running, such as
    // the check of a goal, and they can send the agent back to work.
    if (event.type === 'usage_update') this.hasReportedEnd = this.endsInFinalText;
    // The model is asked again, as after an answer that was cut off at its greatest length, or for a background task that
    // has just ended.
    if (event.type === 'system_status') {
      this.endsInFinalText = false;
      this.hasReportedEnd = false;
    }
    if (!isTurnOutputEvent(event)) return;
    this.sawOutput = true;
    this.hasReportedEnd = false;
    // Any output after a final text shows that the model went on, and it may then think for long in silence.
    this.endsInFinalText = event.type === 'text_complete' && !event.isIntermediate && !event.parentToolUseId;
    if (event.type === 'tool_start') this.pendingToolStarts.add(event.toolUseId);
    if (event.type === 'tool_result') this.pendingToolStarts.delete(event.toolUseId);
  }

  hasOutput(): boolean {
    return this.sawOutput;
  }

  isLikelyComplete(): boolean {
    return this.hasReportedEnd && this.pendingToolStarts.size === 0;
  }
}
