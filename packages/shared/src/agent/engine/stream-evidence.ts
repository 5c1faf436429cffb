/*
 * Keeps a small running record of engine traffic: the latest message and event types, when they
 * came, the tools still waiting for a result, and the tail of stderr. The record methods feed it,
 * and describeSilence folds it into one flat object for a diagnosis. The stderr tail is emptied
 * only by forgetStderr, so its owner decides when old output no longer explains anything.
 */
import { trace } from '@opentelemetry/api';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { debug } from '../../logging/debug';
import type { EngineMessage } from '../adapter/engine-message';

const MAX_STDERR_CHUNKS = 20;
const MAX_STDERR_SPAN_CHARS = 500;

/** What was last heard from the engine, kept to explain a crash or a silence. */
export class StreamEvidence {
  readonly last: {
    lastSdkMessageType?: string;
    lastSdkMessageSubtype?: string;
    lastAgentEventType?: string;
  } = {};
  /**
   * In epoch milliseconds. Stderr output does not move it, so an engine that only prints still
   * counts as silent.
   */
  lastHeardAt?: number;
  private stderrChunks: string[] = [];
  private readonly activeToolNamesByUseId = new Map<string, string>();

  get stderrTail(): string | undefined {
    return this.stderrChunks.join('\n') || undefined;
  }

  get activeToolUseIds(): string[] {
    return [...this.activeToolNamesByUseId.keys()];
  }

  recordSdkMessage(message: EngineMessage): void {
    this.last.lastSdkMessageType = message.type;
    this.last.lastSdkMessageSubtype = 'subtype' in message ? message.subtype : undefined;
    this.lastHeardAt = Date.now();
  }

  recordAgentEvent(event: AgentEvent): void {
    this.last.lastAgentEventType = event.type;
    this.lastHeardAt = Date.now();
    if (event.type === 'tool_start') this.activeToolNamesByUseId.set(event.toolUseId, event.toolName);
    else if (event.type === 'tool_result') this.activeToolNamesByUseId.delete(event.toolUseId);
  }

  recordStderr(chunk: string): void {
    debug('[SDK stderr]', chunk);
    trace.getActiveSpan()?.addEvent('agent.stderr', { message: chunk.slice(0, MAX_STDERR_SPAN_CHARS) });
    // Keeps the newest 20 chunks at full length, so a 21st pushes out the first; only the trace
    // event is cut to 500 characters.
    this.stderrChunks = [...this.stderrChunks, chunk].slice(-MAX_STDERR_CHUNKS);
  }

  forgetStderr(): void {
    this.stderrChunks = [];
  }

  forgetActiveTools(): void {
    this.activeToolNamesByUseId.clear();
  }

  describeSilence() {
    // A Map iterates in insertion order, so this is the tool that started first among those still
    // open. The default [] leaves both names undefined when none is open.
    const [[activeToolUseId, activeToolName] = []] = this.activeToolNamesByUseId;
    const lastEventAgeMs = this.lastHeardAt && Date.now() - this.lastHeardAt;
    return { ...this.last, lastEventAgeMs, activeToolName, activeToolUseId, diagnosticText: this.stderrTail };
  }
}
