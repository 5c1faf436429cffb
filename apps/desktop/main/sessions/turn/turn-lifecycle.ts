import type { Attributes } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { type PerfSpan, perf } from '@ostral/shared/perf/perf';
import type { TurnTracker } from '../../session-runtime/turn-tracker';
import type { SessionContext } from '../session-context';
import type { SessionTerminalOutcome } from '../session-events';
import type { SessionInstance } from '../session-instance';
import type { RuntimeChatTrace } from '../telemetry/chat-trace';
import type { TurnTelemetryRecord } from '../telemetry/turn-telemetry';
import { registerCompletedTurn } from './backend-registrations';
import { QUIET_WINDOW_FAST_BACKSTOP_MS, QuietWindowBackstop } from './quiet-window';
import { outcomeSubject, type SendErrorSource, settleSendFailure } from './send-failure';
import { interruptedByFromStopCause, type TerminalReason, type TurnOutputTracker } from './terminal-state';
import { onProcessingStopped } from './turn-end';
import type { TurnFindings } from './turn-findings';
import type { TurnHandle } from './turn-handle';

const RUNTIME_ERROR_MESSAGE = 'Agent runtime error';

interface TurnRuntime {
  trace: RuntimeChatTrace;
  tracker: TurnTracker;
  findings: TurnFindings;
}

/**
 * The one place where a turn ends. Whichever of `finalize`, `fail`, `failAsInjected`, `decline` and `supersede` comes
 * first settles it: its spans are closed, the session goes idle, and only then is the outcome published.
 */
export class SessionTurnLifecycleController implements TurnHandle {
  readonly span: PerfSpan;
  private readonly generation: number;
  private readonly quietWindow = new QuietWindowBackstop(() => this.settleQuietTurn());
  private readonly finalAssistantIdBeforeTurn: string | undefined;
  private startedAt: number;
  private runtime?: TurnRuntime;
  private settled = false;
  private readonly taking = Promise.withResolvers<void>();
  readonly taken = this.taking.promise;

  /** Made right after the session was marked running, so that a stop at any later moment finds a turn to settle. */
  constructor(
    private readonly context: SessionContext,
    private readonly session: SessionInstance,
    readonly telemetry?: TurnTelemetryRecord,
  ) {
    this.span = perf.span('session.sendMessage', { sessionId: session.id });
    this.generation = session.processingGeneration;
    this.startedAt = context.monotonic();
    this.finalAssistantIdBeforeTurn = findLastAnswer(session.entries)?.uuid;
  }

  /** A stop or a newer turn can settle it at any wait of its preparation, which must then go no further. */
  get isSettled(): boolean {
    return this.settled;
  }

  /** False once a newer turn owns the session. */
  get isCurrent(): boolean {
    return this.generation === this.session.processingGeneration;
  }

  bindRuntime(runtime: TurnRuntime): void {
    this.runtime = runtime;
    this.startedAt = this.context.monotonic();
    this.span.mark('chat.starting');
  }

  messageTaken(): void {
    this.taking.resolve();
  }

  armQuietWindowBackstop(output: TurnOutputTracker): void {
    if (!this.settled) this.quietWindow.arm(output);
  }

  async finalize(reason: TerminalReason, drainQueue = this.drainsQueueAfter(reason)): Promise<void> {
    if (!this.claim()) return this.endWorkBetweenTurns(reason, drainQueue);

    const outcome = this.buildOutcome(reason);
    const durationMs = this.context.monotonic() - this.startedAt;
    if (reason === 'complete') this.finishComplete(durationMs, outcome.producedFinalAssistant);
    else if (reason === 'error') this.finishError(durationMs);
    else this.finishInterrupted(durationMs);
    await this.endTurn(reason, drainQueue);
    this.context.events.emitSessionTerminalOutcome(outcome);
  }

  /** The turn threw before the agent took its message. */
  async fail(error: unknown, source: SendErrorSource): Promise<void> {
    if (!this.claim()) {
      this.context.log.info(`Ignoring an error of an ended turn of session ${this.session.id}:`, error);
      return;
    }
    const { outcome, attributes } = settleSendFailure(this.context, this.session, error, source);
    this.runtime?.tracker.failTurn(error, false);
    this.runtime?.trace.endAsError(toErrorMessage(error));
    this.telemetry?.finish('error', attributes);
    this.endSpan('chat.error', { error: toErrorMessage(error) });
    await this.endTurn('error', true);
    this.context.events.emitSessionTerminalOutcome(outcome);
  }

  /** Ends a turn with the failure that an end-to-end run has played in place of the agent. */
  async failAsInjected(scenario: string, message: string): Promise<void> {
    if (!this.claim()) return;
    const outcome = this.buildOutcome('error');
    this.runtime?.trace.endAsError(message);
    this.telemetry?.finish('error', { 'error.message': message, 'error.code': scenario });
    this.endSpan('chat.injected_error', { injected_scenario: scenario });
    await this.endTurn('error', true);
    this.context.events.emitSessionTerminalOutcome(outcome);
  }

  /** Ends a turn that a gate kept from the agent. There is no outcome, as no work was done. */
  async decline(gate: string, attributes: Attributes): Promise<void> {
    if (!this.claim()) return;
    this.telemetry?.finish('complete', { 'turn.gate': gate, ...attributes });
    this.endSpan(gate);
    await this.endTurn('complete', true);
  }

  /** The agent is left running, because the newer turn goes on with it. */
  supersede(newTurnId: string): void {
    if (!this.claim()) return;
    this.context.log.info(
      `Session ${this.session.id} was superseded during its turn (generation ${this.generation} → ${this.generation + 1})`,
    );
    this.telemetry?.finish('superseded', {
      'turn.superseded_by': newTurnId,
      'turn.stall_class': 'superseded_by_new_turn',
    });
    this.runtime?.trace.finishInterrupted(this.context.monotonic() - this.startedAt);
    this.endSpan('superseded');
  }

  private claim(): boolean {
    if (this.settled) return false;
    this.settled = true;
    this.taking.resolve();
    this.quietWindow.clear();
    this.session.turnTracker = undefined;
    return true;
  }

  /** After a stop, or an error that offers a clean retry, the user decides what is sent next. */
  private drainsQueueAfter(reason: TerminalReason): boolean {
    if (reason === 'interrupted') return this.session.stopCause !== 'user_stop';
    return reason === 'complete' || !this.runtime?.findings.attachmentPayloadRecoveryRetryOffered;
  }

  private endTurn(reason: TerminalReason, drainQueue: boolean): Promise<void> {
    return onProcessingStopped(this.context, this.session, {
      reason,
      generation: this.generation,
      drainQueue,
    });
  }

  /** The engine also starts work by itself, as when a background task reports back. It has no outcome. */
  private async endWorkBetweenTurns(reason: TerminalReason, drainQueue: boolean): Promise<void> {
    const { context, session } = this;
    if (session.currentTurn?.isSettled)
      await onProcessingStopped(context, session, {
        reason,
        generation: session.processingGeneration,
        drainQueue,
      });
  }

  private settleQuietTurn(): void {
    // The engine turns idle only once these have reported back, and the agent then goes on with the turn.
    if (this.session.backgroundTasks.some(({ type }) => type === 'agent')) return;
    this.context.log.warn(
      `Settling turn for session ${this.session.id} via quiet-window backstop (no SDK idle event for ${QUIET_WINDOW_FAST_BACKSTOP_MS}ms after final output)`,
    );
    void this.finalize('complete');
  }

  private buildOutcome(reason: TerminalReason): SessionTerminalOutcome {
    const finalAssistantId = findLastAnswer(this.session.entries)?.uuid;
    const error = this.runtime?.findings.latestTerminalError;
    return withoutUndefined({
      ...outcomeSubject(this.session),
      reason,
      producedFinalAssistant:
        finalAssistantId !== undefined && finalAssistantId !== this.finalAssistantIdBeforeTurn,
      interruptedBy:
        reason === 'interrupted' ? interruptedByFromStopCause(this.session.stopCause) : undefined,
      errorCode: error?.code,
      errorTitle: error?.title || undefined,
      errorMessage: error?.message || undefined,
      errorOriginalError: error?.originalError || undefined,
      errorDetails: error?.details?.length ? error.details : undefined,
    });
  }

  private finishComplete(durationMs: number, producedFinalAssistant: boolean): void {
    const { trace, tracker, findings } = this.runtime ?? {};
    const summary = {
      'chat.duration_ms': durationMs,
      'chat.tool_count': trace?.toolCount() ?? 0,
      'llm.assistant_response_length': findings?.assistantResponseText.length ?? 0,
      'turn.produced_final_assistant': producedFinalAssistant,
    };
    if (!producedFinalAssistant)
      this.context.log.warn(
        `Session ${this.session.id} completed without assistant response - possible context overflow or API issue`,
      );
    trace?.finishComplete(findings?.latestUsageSnapshot, summary);
    this.telemetry?.finish('complete', summary);
    tracker?.emitTurnCompleted(findings?.latestUsageSnapshot, producedFinalAssistant);
    registerCompletedTurn(this.context, this.session);
    this.endSpan('chat.complete');
  }

  private finishError(durationMs: number): void {
    this.runtime?.trace.finishError(durationMs, RUNTIME_ERROR_MESSAGE);
    this.telemetry?.finish('error', {
      'chat.duration_ms': durationMs,
      'error.message': RUNTIME_ERROR_MESSAGE,
    });
    this.endSpan('chat.error', { terminal_reason: 'error' });
  }

  private finishInterrupted(durationMs: number): void {
    const interruptedBy = interruptedByFromStopCause(this.session.stopCause);
    this.runtime?.trace.finishInterrupted(durationMs);
    this.telemetry?.finish('interrupted', {
      'chat.duration_ms': durationMs,
      'turn.interrupted_by': interruptedBy,
    });
    this.endSpan('chat.aborted', { abort_reason: interruptedBy });
  }

  private endSpan(mark: string, metadata: Record<string, string> = {}): void {
    this.span.mark(mark);
    for (const [key, value] of Object.entries(metadata)) this.span.setMetadata(key, value);
    this.span.end();
  }
}
