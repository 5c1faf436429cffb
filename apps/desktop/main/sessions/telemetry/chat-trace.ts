/*
 * Records one turn's exchange with the engine as a span, from construction until one of the
 * finishing methods is called. Accepted agent events pass through it to the tool tracker, which
 * opens child spans, and to chatSpanEvent, which picks what is noted on the chat span itself. The
 * finishing methods all lead to one private end, which closes the tool spans first and then drops
 * the span. The trace can also be handed to an engine through environment variables, which has to
 * happen before that engine starts.
 */
import {
  type Attributes,
  context,
  type Span,
  type SpanContext,
  type SpanStatus,
  SpanStatusCode,
  TraceFlags,
  trace,
} from '@opentelemetry/api';
import type { AgentEvent, AgentUsage, SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import type { SessionInstance } from '../session-instance';
import { chatSpanEvent } from './chat-span-events';
import { sdkLifecycleAttributes } from './sdk-lifecycle-attributes';
import { sessionTelemetryAttributes, turnIdAttributes } from './session-attributes';
import { RuntimeToolSpanTracker } from './tool-spans';

interface ChatTraceInput {
  turnId: string;
  model?: string;
  userQuery: string;
  ostralContextBlockCount: number;
}

/** Makes an engine that starts with `env` report under that span. */
export function injectTraceContext(
  env: Record<string, string>,
  { traceId, spanId, traceFlags, traceState }: SpanContext,
): void {
  // This is the W3C traceparent form: version, trace id, span id and two hex digits of flags.
  // Masking leaves 0 or 1, so flags of 3 are written as 01.
  env.TRACEPARENT = `00-${traceId}-${spanId}-0${traceFlags & TraceFlags.SAMPLED}`;
  env.OSTRAL_TRACEPARENT = env.TRACEPARENT;
  if (traceState) env.TRACESTATE = traceState.serialize();
}

/** The "agent.chat" span of one turn, and its tool spans. It ends once, and ignores whatever comes after. */
export class RuntimeChatTrace {
  /**
   * Undefined once the span has ended, which is what turns later calls into no-ops.
   */
  private span: Span | undefined;
  /**
   * Kept apart from the span, so that the trace id can still be read and passed on after the end.
   */
  private readonly spanContext: SpanContext;
  private readonly turnId: string;
  private readonly tools: RuntimeToolSpanTracker;

  constructor(
    private readonly session: SessionInstance,
    { turnId, model, userQuery, ostralContextBlockCount }: ChatTraceInput,
  ) {
    // The tool tracker gets the same attributes, so a tool span can be found by session or turn
    // without its parent.
    const shared = { ...sessionTelemetryAttributes(session), ...turnIdAttributes(turnId) };
    // An engine that was started ahead of this turn already reports to a trace, so the turn joins that one.
    const parent = session.spareTrace
      ? trace.setSpanContext(context.active(), session.spareTrace)
      : undefined;
    // Only one turn may join the spare trace. If it stayed set, the next turn of this session
    // would be filed under it as well. Without a parent, startSpan falls back to the active
    // context.
    session.spareTrace = undefined;
    const span = getTracer().startSpan(
      'agent.chat',
      {
        attributes: {
          ...shared,
          'agent.model': model || 'unknown',
          'llm.model': model || 'unknown',
          'llm.user_query': userQuery,
          'llm.user_query_length': userQuery.length,
          'llm.ostral_context_block_count': ostralContextBlockCount,
        },
      },
      parent,
    );
    span.addEvent('ostral.session_running', {
      'session.id': session.id,
      'workspace.id': session.workspace.id,
      ...turnIdAttributes(turnId),
    });
    this.span = span;
    this.spanContext = span.spanContext();
    this.turnId = turnId;
    this.tools = new RuntimeToolSpanTracker(trace.setSpan(context.active(), span), shared);
  }

  traceId(): string {
    return this.spanContext.traceId;
  }

  toolCount(): number {
    return this.tools.toolCount();
  }

  /** Reaches only an engine process that is started after this; a running one keeps the context it has. */
  injectTraceContextIntoEnv(): void {
    if (this.session.envOverrides) injectTraceContext(this.session.envOverrides, this.spanContext);
  }

  recordSdkLifecycleEvent(event: SdkLifecycleEvent): void {
    // The spread order matters: the oldest open tool is only a fallback, and a tool that the event
    // names itself replaces it.
    this.span?.addEvent(`ostral.sdk.${event.event}`, {
      'turn.id': this.turnId,
      ...this.tools.activeToolFallback(),
      ...sdkLifecycleAttributes(event),
    });
  }

  observeAcceptedRuntimeEvent(event: AgentEvent): void {
    // Text deltas are left out altogether, so they do not show up as the last agent event either.
    // The check for the span also keeps a late tool start from opening a child that nothing would
    // end.
    if (!this.span || event.type === 'text_delta') return;
    this.span.setAttributes({
      'ostral.last_agent_event_type': event.type,
      'ostral.last_agent_event_at_ms': Date.now(),
    });
    this.tools.observe(event);
    const spanEvent = chatSpanEvent(event);
    if (spanEvent) this.span.addEvent(spanEvent[0], withoutUndefined(spanEvent[1]));
  }

  recordAttachmentPayloadRecoveryRetryOffered(): void {
    this.span?.addEvent('ostral.attachment_payload_recovery_retry_offered');
  }

  finishComplete(usage: AgentUsage | undefined, summary: Attributes & { 'chat.duration_ms': number }): void {
    // These must be set before settle, since an ended span takes no more attributes. Cache counts
    // of 0 are dropped, while an input count of 0 is kept. The summary comes last and wins over a
    // usage key of the same name.
    this.span?.setAttributes(
      withoutUndefined({
        'llm.input_tokens': usage?.inputTokens,
        'llm.cache_read_tokens': usage?.cacheReadTokens || undefined,
        'llm.cache_creation_tokens': usage?.cacheCreationTokens || undefined,
        ...summary,
      }),
    );
    this.settle('complete', summary['chat.duration_ms'], { code: SpanStatusCode.OK });
  }

  finishError(durationMs: number, message: string): void {
    this.settle('error', durationMs, { code: SpanStatusCode.ERROR, message });
  }

  finishInterrupted(durationMs: number): void {
    this.settle('interrupted', durationMs, { code: SpanStatusCode.UNSET });
  }

  /** For a turn that never reached the engine. */
  endAsError(message: string): void {
    this.end({ code: SpanStatusCode.ERROR, message });
  }

  private settle(reason: string, durationMs: number, status: SpanStatus): void {
    // The duration goes both on this event and on the span, so that an error or an interruption,
    // which has no summary, carries it too.
    this.span?.addEvent('ostral.session_settled', {
      reason,
      'chat.duration_ms': durationMs,
      ...turnIdAttributes(this.turnId),
    });
    this.span?.setAttribute('chat.duration_ms', durationMs);
    this.end(status);
  }

  private end(status: SpanStatus): void {
    // Children end before their parent. On a second call there is nothing open and no span, so it
    // changes nothing.
    this.tools.cleanupUnfinished();
    this.span?.setStatus(status).end();
    this.span = undefined;
  }
}
