/*
 * Turns the tool events of a turn into child spans of its chat span. A start opens a span under
 * the call's id, and the result with that id closes it. Calls still open when the turn ends are
 * closed as errors by cleanupUnfinished, which the owner must call before ending the parent.
 */
import { type Attributes, type Context, type Span, SpanStatusCode } from '@opentelemetry/api';
import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { getTracer } from '@ostral/shared/telemetry/tracer';

function toolCallAttributes({ toolName, toolUseId, input }: AgentEventOf<'tool_start'>): Attributes {
  const mcp = parseQualifiedToolName(toolName);
  // Only the Agent tool's input is looked into; for other tools both values are undefined and
  // their attributes drop out. The input is untyped, hence the checks for strings below.
  const { subagent_type: type, prompt }: Record<string, unknown> = toolName === 'Agent' ? input : {};
  return withoutUndefined({
    'tool.use_id': toolUseId,
    'tool.name': toolName,
    'tool.input_length': JSON.stringify(input).length,
    'subagent.type': typeof type === 'string' ? type : undefined,
    'subagent.prompt_length': typeof prompt === 'string' ? prompt.length : undefined,
    'mcp.server': mcp?.serverSlug,
    'mcp.tool_name': mcp?.toolSlug,
  });
}

/** One span for each tool call of a turn. Inputs and results may hold secrets, so only their lengths are recorded. */
export class RuntimeToolSpanTracker {
  /**
   * Keyed by tool use id. A Map keeps insertion order, which is how the oldest open call is found.
   */
  private readonly open = new Map<string, { span: Span; toolName: string }>();
  /**
   * Counts calls that were started, so it does not go down when they end.
   */
  private startedCount = 0;

  constructor(
    private readonly parent: Context,
    private readonly attributes: Attributes,
  ) {}

  observe(event: AgentEvent): void {
    if (event.type === 'tool_start') this.start(event);
    if (event.type === 'tool_result') this.end(event);
  }

  /** The oldest open call, for a stall report that names none. */
  activeToolFallback(): Attributes {
    const [oldest] = this.open;
    return oldest ? { 'tool.use_id': oldest[0], 'tool.name': oldest[1].toolName } : {};
  }

  toolCount(): number {
    return this.startedCount;
  }

  cleanupUnfinished(): void {
    for (const { span } of this.open.values())
      span.setStatus({ code: SpanStatusCode.ERROR, message: 'Tool span not completed' }).end();
    this.open.clear();
  }

  private start(event: AgentEventOf<'tool_start'>): void {
    const { toolName, toolUseId } = event;
    const repeated = this.open.get(toolUseId);
    // A second start for an open call refreshes the attributes of the same span. Opening another
    // would lose the first one unended and count the call twice.
    if (repeated) {
      repeated.span.setAttributes(toolCallAttributes(event));
      return;
    }
    const attributes = { ...this.attributes, ...toolCallAttributes(event) };
    this.open.set(toolUseId, {
      toolName,
      span: getTracer().startSpan(`agent.tool.${toolName}`, { attributes }, this.parent),
    });
    this.startedCount += 1;
  }

  private end({ toolUseId, toolName, result, isError }: AgentEventOf<'tool_result'>): void {
    const span = this.open.get(toolUseId)?.span;
    // A result without an open call, such as a second one for the same id, is ignored.
    if (!span) return;
    this.open.delete(toolUseId);
    span.setAttributes({ 'tool.success': !isError, 'tool.result_length': result.length });
    if (isError && parseQualifiedToolName(toolName)) span.setAttribute('mcp.tool', true);
    // The failure message is fixed, because the result's own text must not reach the trace.
    span.setStatus(
      isError ? { code: SpanStatusCode.ERROR, message: 'Tool call failed' } : { code: SpanStatusCode.OK },
    );
    span.end();
  }
}
