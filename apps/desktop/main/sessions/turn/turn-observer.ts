/*
 * Takes the events an agent reports during a turn, books them in findings, trace and telemetry,
 * passes them on to change the session, and has the lifecycle controller settle the turn on a
 * terminal one. The bookkeeping runs at once, while changes to the session go through one promise
 * chain, and the turn is finalized only after its terminal event has left that chain. Model output
 * and usage count from the moment the engine reports this turn's own message as received. A stop
 * cause on the session halts everything except the bookkeeping.
 */
import type { AgentEvent, SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { INTERRUPTION_NOTICE } from '@ostral/shared/sessions/transcript/interruption';
import { recordError } from '@ostral/shared/telemetry/record-error';
import {
  captureLocalMcpRuntimeToolEvent,
  captureLocalMcpServerStatuses,
} from '../../session-runtime/mcp/local-mcp-observer';
import type { TurnTracker } from '../../session-runtime/turn-tracker';
import { processEvent } from '../agent-events/process-event';
import { captureRuntimeAuthAnchorToolEvent } from '../auth-requests/auth-anchors';
import { getAttachmentPayloadRecoveryRetryActions } from '../send/attachment-recovery';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import type { RuntimeChatTrace } from '../telemetry/chat-trace';
import { isSdkQueryEvent } from '../telemetry/turn-telemetry';
import { localMcpRuntimeObserverDeps } from './session-agent';
import { getTerminalTurnReason, isAbortLikeAgentError, TurnOutputTracker } from './terminal-state';
import { emitOstralNotice } from './transcript-rows';
import type { TurnFindings } from './turn-findings';
import type { SessionTurnLifecycleController } from './turn-lifecycle';
import { type SessionTurnRequest, turnStartOf } from './turn-request';
import { markUserEntrySent } from './user-entries';

interface ObservedTurn {
  request: SessionTurnRequest;
  lifecycle: SessionTurnLifecycleController;
  trace: RuntimeChatTrace;
  tracker: TurnTracker;
  /**
   * Called at most once, when the engine takes up the turn's message, and not at all if the turn
   * settles before that.
   */
  onTold?(): void;
}

/**
 * The log gets tool names, ids and the error flag, but no tool input or output.
 */
function describeEvent(event: AgentEvent): string {
  if (event.type === 'tool_start') return `tool_start: ${event.toolName} (${event.toolUseId})`;
  if (event.type === 'tool_result') return `tool_result: ${event.toolUseId} isError=${event.isError}`;
  return `Got event: ${event.type}`;
}

/** Receives the agent's events from a turn's start until the next turn takes them over. */
export class RuntimeTurnEventObserver {
  readonly findings: TurnFindings = {
    assistantResponseText: '',
    attachmentPayloadRecoveryRetryOffered: false,
  };
  private readonly output = new TurnOutputTracker();
  /**
   * Tail of the chain that new events are appended to. It starts out resolved, so the first event
   * needs no special case.
   */
  private eventProcessing = Promise.resolve();
  /** Until the engine has taken up this turn's message, what it reports may belong to the turn before. */
  private accepted = false;
  /**
   * The latest query event that came before acceptance, kept for replay. A later one overwrites
   * it, and other early lifecycle events do not reach telemetry or the trace.
   */
  private deferredSdkQueryEvent?: SdkLifecycleEvent;

  constructor(
    private readonly context: SessionContext,
    private readonly session: SessionInstance,
    private readonly turn: ObservedTurn,
  ) {}

  handle(received: AgentEvent): void {
    // Retry actions are added before anything else sees the error, so the findings and the
    // processed event carry the same ones.
    const event =
      received.type === 'typed_error' ? { ...received, error: this.offerRecovery(received.error) } : received;
    this.record(event);
    if (this.session.stopCause || this.isAbortOfReplacedTurn(event)) return;

    this.output.observe(event);
    // Called for each event that gets this far. The lifecycle ignores it once the turn is settled.
    this.turn.lifecycle.armQuietWindowBackstop(this.output);
    // A command such as "/clear" is taken up and finished without any output.
    const reason = getTerminalTurnReason(event, this.accepted || this.output.hasOutput());
    // The reason was fixed on arrival, but finalizing waits for the event's processing, because
    // the outcome is built from the session's entries.
    void this.dispatchSerializedRuntimeEvent(event).then(() => {
      if (!reason || this.session.stopCause) return;
      this.context.log.info(`Chat settled via terminal event (${reason})`);
      // Must run before finalize, which copies the error set here into the outcome. A turn that
      // ends as complete but without an answer is thus settled as an error.
      const hasFailed = reason === 'complete' && this.reportMissingAnswer();
      return this.turn.lifecycle.finalize(hasFailed ? 'error' : reason);
    });
  }

  /** Processes events one at a time, in order. A failure is recorded and holds up nothing, so this never rejects. */
  dispatchSerializedRuntimeEvent(event: AgentEvent): Promise<void> {
    const { context, session, turn } = this;
    // The catch is part of the stored chain. Without it, one rejected event would make every later
    // one skip its processing.
    this.eventProcessing = this.eventProcessing
      // A stop may have come while the event waited.
      .then(() =>
        session.stopCause ? undefined : processEvent(context, session, event, turnStartOf(turn.request)),
      )
      .catch((error: unknown) => {
        context.log.error('Agent event processing failed:', error);
        recordError(error, { 'error.type': 'agent_event_processing', 'session.id': session.id });
      });
    return this.eventProcessing;
  }

  /**
   * A provider can answer with nothing at all, and the chat would look as if it had never got the message. Answers whether it
   * has.
   */
  private reportMissingAnswer(): boolean {
    const { context, session, turn } = this;
    // The engine reports the end of a failed turn after its error, which a retry may have taken away by then.
    if (turn.lifecycle.isSettled || session.entries.at(-1)?.uuid !== turnStartOf(turn.request)) return false;
    const message = 'The AI service sent an empty answer';
    emitOstralNotice(context, session, { ...INTERRUPTION_NOTICE, message, level: 'warning' });
    // Replaces any earlier error, so the outcome carries this message and no error code.
    this.findings.latestTerminalError = { message };
    return true;
  }

  private isAbortOfReplacedTurn(event: AgentEvent): boolean {
    const { lifecycle, request } = this.turn;
    // An abort is expected in two cases: a newer turn owns the session, or this turn was sent with
    // priority "now" and is not yet taken up, so the abort is that of the work it cut short. After
    // acceptance, an abort in a current turn counts as its own.
    const wasRequested = !lifecycle.isCurrent || (request.options.priority === 'now' && !this.accepted);
    if (!wasRequested || !isAbortLikeAgentError(event)) return false;
    this.context.log.info('Skipping abort error event (expected during interrupt)');
    return true;
  }

  private offerRecovery(error: TypedError): TypedError {
    const actions = getAttachmentPayloadRecoveryRetryActions(
      error.code,
      this.session.entries,
      this.turn.request.options,
    );
    if (!actions) return error;
    // Makes the lifecycle leave the queue alone if the turn ends in an error, so that queued
    // messages do not run ahead of the user's choice to retry.
    this.findings.attachmentPayloadRecoveryRetryOffered = true;
    this.turn.trace.recordAttachmentPayloadRecoveryRetryOffered();
    return { ...error, actions };
  }

  /** The bookkeeping that goes on even for events that no longer change the session. */
  private record(event: AgentEvent): void {
    const { context, session, findings } = this;
    captureRuntimeAuthAnchorToolEvent(session, event);
    if (event.type !== 'text_delta') context.log.info(describeEvent(event));
    if (event.type === 'tool_result') {
      captureLocalMcpRuntimeToolEvent(session, event, localMcpRuntimeObserverDeps(context));
      context.authRequests.clearPages(session, event.toolUseId);
    }
    if (event.type === 'user_message_received') {
      // Marks the row of whichever message was received, but only the uuid of this turn's own
      // request opens the turn for acceptance.
      markUserEntrySent(context, session, event.uuid);
      if (event.uuid === this.turn.request.turnId) this.accept();
    }
    if (event.type === 'sdk_lifecycle') this.observeSdkLifecycle(event);
    // A plain error has nothing but its text, which serves as both message and original error. The
    // last error of either kind wins.
    if (event.type === 'error')
      findings.latestTerminalError = { message: event.message, originalError: event.message };
    if (event.type === 'typed_error') findings.latestTerminalError = event.error;
    // Tested after the acceptance above, so the very event that accepts the turn is observed too.
    if (this.accepted) this.observeAccepted(event);
  }

  private accept(): void {
    // A repeated report changes nothing, and a settled turn stays unaccepted, which keeps later
    // events out of its telemetry.
    if (this.accepted || this.turn.lifecycle.isSettled) return;
    this.accepted = true;
    this.turn.lifecycle.messageTaken();
    this.turn.request.telemetry?.acceptSdkUserMessage();
    this.turn.onTold?.();
    // Replayed only after telemetry has been told of the acceptance, so the early query event is
    // recorded as part of this turn.
    if (this.deferredSdkQueryEvent) this.recordSdkLifecycle(this.deferredSdkQueryEvent);
  }

  private observeSdkLifecycle(event: SdkLifecycleEvent): void {
    if (event.event !== 'idle_timeout')
      captureLocalMcpServerStatuses(this.session, localMcpRuntimeObserverDeps(this.context));
    if (this.accepted) this.recordSdkLifecycle(event);
    else if (isSdkQueryEvent(event)) this.deferredSdkQueryEvent = event;
  }

  private recordSdkLifecycle(event: SdkLifecycleEvent): void {
    this.turn.request.telemetry?.recordSdkLifecycle(event);
    this.turn.trace.recordSdkLifecycleEvent(event);
  }

  private observeAccepted(event: AgentEvent): void {
    const { findings, turn } = this;
    turn.tracker.handleEvent(event);
    turn.request.telemetry?.recordModelActivity(event);
    if (event.type === 'text_complete' && event.text.trim()) {
      // Texts are trimmed and joined by a blank line: "A" followed by " B " gives a length of 4 in
      // the completion summary. Blank texts add nothing and do not count as output.
      findings.assistantResponseText += `${findings.assistantResponseText && '\n\n'}${event.text.trim()}`;
      turn.request.telemetry?.recordAssistantOutput();
    }
    // Each snapshot replaces the one before; nothing is summed.
    if (event.type === 'usage_update') findings.latestUsageSnapshot = event.usage;
    turn.trace.observeAcceptedRuntimeEvent(event);
  }
}
