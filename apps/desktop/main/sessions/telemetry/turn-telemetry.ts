/*
 * Follows a user message from its creation to its end on a span of its own. Callers report what
 * they see, and each report moves the phase on or sets a flag that is written out at the finish. A
 * query event starts a watchdog that marks the turn as stalled if no model activity is reported in
 * time. At the finish the flags, the watchdog's verdict and the outcome together decide the stall
 * class.
 */
import { type Attributes, type Span, SpanStatusCode } from '@opentelemetry/api';
import type { AgentEvent, SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { pickDefined } from '@ostral/core/records/pick';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import { idleTimeoutAttributes, sdkLifecycleAttributes } from './sdk-lifecycle-attributes';

const TURN_MODEL_ACTIVITY_STALL_MS = 30_000;
/**
 * The first of these events stops the watchdog. Errors are not among them, so a turn that only
 * fails still counts as one without model activity.
 */
const MODEL_ACTIVITY_EVENTS: ReadonlySet<AgentEvent['type']> = new Set([
  'system_status',
  'usage_update',
  'text_delta',
  'text_complete',
  'tool_start',
  'tool_result',
  'task_notification',
  'compact_boundary',
  'info',
]);

type TurnOutcome = 'complete' | 'error' | 'interrupted' | 'superseded';

/**
 * The "turn.lifecycle" span of one user message: how far the turn got, how it ended, and where it stalled.
 * It never acts on the turn. The first finish wins, and every call after it does nothing.
 */
export class TurnTelemetryRecord {
  private readonly span: Span;
  private readonly startedAtMs = Date.now();
  /**
   * Doubles as the finished flag: 'terminal' is set only by finish, and isFinished tests for it.
   */
  private phase = 'created';
  private sdkUserMessageReceived = false;
  private sdkQueryObserved = false;
  private modelActivityObserved = false;
  private assistantOutputObserved = false;
  private modelActivityWatchdog?: NodeJS.Timeout;
  /**
   * Set only by the watchdog, and never cleared.
   */
  private stallClass?: string;

  constructor(
    readonly turnId: string,
    attributes: Attributes,
  ) {
    this.span = getTracer().startSpan('turn.lifecycle', {
      attributes: { ...attributes, 'turn.id': turnId, 'send.id': turnId, 'turn.phase': this.phase },
    });
    this.addEvent('created', pickDefined(attributes, ['session.id']));
  }

  private get isFinished(): boolean {
    return this.phase === 'terminal';
  }

  private get elapsedMs(): number {
    return Date.now() - this.startedAtMs;
  }

  recordTurnPhase(phase: string, attributes: Attributes = {}): void {
    if (this.isFinished) return;
    this.phase = phase;
    this.span.setAttribute('turn.phase', phase);
    // The caller's attributes come last and may replace the elapsed time.
    this.addEvent(phase, { 'turn.elapsed_ms': this.elapsedMs, ...attributes });
  }

  /** The engine has echoed the turn's message. */
  acceptSdkUserMessage(): void {
    if (this.isFinished || this.sdkUserMessageReceived) return;
    this.sdkUserMessageReceived = true;
    this.span.setAttribute('turn.sdk_user_message_received', true);
    this.recordTurnPhase('sdk_user_message_received');
  }

  recordSdkLifecycle(event: SdkLifecycleEvent): void {
    if (this.isFinished) return;
    const attributes = sdkLifecycleAttributes(event);
    // A query event is recorded twice: query_started gives 'turn.sdk_query_started' as a phase and
    // 'turn.sdk.query_started' as a lifecycle event with all its details. Other lifecycle events
    // give only the latter and leave the phase alone.
    if (isSdkQueryEvent(event)) {
      this.sdkQueryObserved = true;
      this.recordTurnPhase(`sdk_${event.event}`, pickDefined(attributes, ['sdk.session_id']));
      this.armTurnModelActivityWatchdog();
    }
    this.addEvent(`sdk.${event.event}`, { ...attributes, ...idleTimeoutAttributes(event) });
  }

  recordModelActivity({ type }: AgentEvent): void {
    // Only the first activity counts. If it comes before a query event, the flag also keeps the
    // watchdog from being armed later.
    if (this.modelActivityObserved || !MODEL_ACTIVITY_EVENTS.has(type)) return;
    this.modelActivityObserved = true;
    clearTimeout(this.modelActivityWatchdog);
    this.recordTurnPhase('model_activity_observed', { 'ostral.first_model_activity_event_type': type });
  }

  recordAssistantOutput(): void {
    if (this.assistantOutputObserved) return;
    this.assistantOutputObserved = true;
    this.recordTurnPhase('assistant_output_observed');
  }

  finish(outcome: TurnOutcome, attributes: Attributes = {}): void {
    if (this.isFinished) return;
    // A timer left running would write to a span that has already ended.
    clearTimeout(this.modelActivityWatchdog);
    // This has to be built before the phase becomes 'terminal', or the last phase reached would be
    // lost.
    const summary = withoutUndefined({
      'turn.outcome': outcome,
      'turn.last_phase_before_terminal': this.phase,
      'turn.elapsed_ms': this.elapsedMs,
      'turn.stall_class': this.classifyTurnStall(outcome, attributes),
    });
    this.phase = 'terminal';
    // The summary is spread after the caller's attributes, so the outcome and stall class worked
    // out here win. The flags are written even when false, to tell a step that was not seen from
    // one that was not recorded.
    this.span.setAttributes({
      ...attributes,
      ...summary,
      'turn.phase': this.phase,
      'turn.sdk_user_message_received': this.sdkUserMessageReceived,
      'turn.sdk_query_observed': this.sdkQueryObserved,
      'turn.model_activity_observed': this.modelActivityObserved,
      'turn.assistant_output_observed': this.assistantOutputObserved,
    });
    this.addEvent('terminal', summary);
    // Interrupted and superseded turns keep the unset status, being neither a success nor a
    // failure.
    if (outcome === 'complete') this.span.setStatus({ code: SpanStatusCode.OK });
    if (outcome === 'error')
      this.span.setStatus({
        code: SpanStatusCode.ERROR,
        message: String(attributes['error.message'] ?? 'Turn failed'),
      });
    this.span.end();
  }

  private addEvent(name: string, attributes: Attributes): void {
    this.span.addEvent(`turn.${name}`, { 'turn.id': this.turnId, ...attributes });
  }

  private armTurnModelActivityWatchdog(): void {
    // Each further query event starts the 30 seconds anew, until there has been activity or a
    // stall. A query at 0 s and another at 20 s put the stall at 50 s.
    if (this.modelActivityObserved || this.stallClass) return;
    clearTimeout(this.modelActivityWatchdog);
    // The timer only marks the span; the turn goes on. It is unreferenced so that it does not keep
    // the process alive.
    this.modelActivityWatchdog = setTimeout(() => {
      this.stallClass = 'sdk_query_without_model_activity';
      this.span.setAttribute('turn.stall_class', this.stallClass);
      this.addEvent('stalled_before_model_activity', {
        'turn.elapsed_ms': this.elapsedMs,
        'turn.watchdog_ms': TURN_MODEL_ACTIVITY_STALL_MS,
        'turn.phase': this.phase,
      });
    }, TURN_MODEL_ACTIVITY_STALL_MS).unref();
  }

  private classifyTurnStall(outcome: TurnOutcome, attributes: Attributes): string | undefined {
    const given = attributes['turn.stall_class'];
    // A class that the caller gives beats both the watchdog and the rules below.
    if (typeof given === 'string') return given;
    // A stall outlasts recovery: if the watchdog fired at 30 s and the model answered at 35 s,
    // even a completed turn keeps the class. A superseded turn has no class unless the watchdog
    // gave one.
    if (this.stallClass || outcome === 'superseded') return this.stallClass;
    if (outcome === 'complete')
      return attributes['turn.produced_final_assistant'] === false
        ? 'completed_without_final_assistant'
        : undefined;
    // From here the outcome is error or interrupted. The checks follow the order of a turn and
    // name the first step that was not seen: an error with the message echoed but no query gives
    // 'error_before_sdk_query'.
    if (!this.sdkUserMessageReceived) return `${outcome}_before_sdk_user_message_received`;
    if (!this.sdkQueryObserved) return `${outcome}_before_sdk_query`;
    return this.modelActivityObserved ? undefined : `${outcome}_after_sdk_query_before_model_activity`;
  }
}

/**
 * A reused query counts like a new one, as the model's answer is awaited after either.
 */
export function isSdkQueryEvent(
  event: SdkLifecycleEvent,
): event is SdkLifecycleEvent & { event: 'query_started' | 'query_reused' } {
  return event.event === 'query_started' || event.event === 'query_reused';
}
