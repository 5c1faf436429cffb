import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { agentTracer } from '../agent-tracer';
import { isSubagentTool } from '../engine-tool-names';
import { parseError } from '../errors/parse-error';
import { buildWindowsSkillsDirError } from '../errors/windows-skills-dir-error';
import { logTurnStep } from '../turn-timing';
import type { AssistantMessage, EngineMessage, EngineMessageOf } from './engine-message';
import {
  commandAnswerEvents,
  compactBoundaryEvent,
  goalStatusEvents,
  limitEvents,
  removedMediaEvent,
  type TokenUsage,
  taskNotificationEvent,
  usageEventFromAssistantUsage,
} from './notice-events';
import { extractSdkErrorText } from './sdk-error-text';
import { ToolIndex } from './tool-index';
import { extractToolResults, extractToolStarts } from './tool-matching';

interface AdapterCallbacks {
  onDebug?: (line: string) => void;
  /** Asked only when the text of an error reply does not classify it. */
  mapSDKError: (errorCode: string, sdkErrorText?: string) => AgentEventOf<'typed_error'>;
}

function describeMessage(message: EngineMessage): string {
  if (message.type === 'attachment') return `attachment:${message.attachment?.type ?? 'unknown'}`;
  if (message.type === 'system') return `system:${message.subtype}`;
  if (message.type === 'user' && 'tool_use_result' in message)
    return `user (tool_result for ${message.parent_tool_use_id})`;
  return message.type;
}

/** Turns the engine's messages into agent events. It lives as long as its agent, across turns and processes. */
export class ClaudeEventAdapter {
  private readonly toolIndex = new ToolIndex();
  private readonly activeParentTools = new Set<string>();
  /** The main agent's latest text waits here until it is known whether more of the message follows it. */
  private heldText?: { text: string; uuid?: string };
  /** Whether the main agent's latest reply holds a whole call, which the engine runs even if the reply then fails. */
  private hasCall = false;
  /** The failure of such a reply. It ends the turn only if the engine does not go on from the call's result. */
  private heldFailure: AgentEvent[] = [];
  private lastAssistantUsage?: TokenUsage;
  private firstTextLogged = false;

  constructor(private readonly callbacks: AdapterCallbacks) {}

  adapt(message: EngineMessage): AgentEvent[] {
    this.debug(`SDK message: ${describeMessage(message)}`);
    switch (message.type) {
      case 'assistant':
        return this.adaptAssistant(message);
      case 'stream_event':
        return this.adaptStreamEvent(message);
      case 'user':
        return this.adaptUser(message);
      case 'command_lifecycle':
        // This is how the pinned engine says that it took a message up; it does not echo it.
        return message.state === 'started'
          ? [{ type: 'user_message_received', uuid: message.command_uuid }]
          : [];
      case 'tool_progress':
        return this.adaptToolProgress(message);
      case 'attachment':
        return goalStatusEvents(message);
      case 'result':
        return this.adaptResult(message);
      case 'system':
        return this.adaptSystem(message);
      case 'rate_limit_event':
        return limitEvents(message);
      case 'auth_status':
        return message.error
          ? [
              {
                type: 'error',
                message: `Auth error: ${message.error}. Try running /auth to re-authenticate.`,
              },
            ]
          : [];
      default:
        this.debug(`Unhandled SDK message type: ${message.type}`);
        return [];
    }
  }

  /** Releases the held text as a final answer. */
  flushPending(): AgentEvent | undefined {
    return this.flushPendingText(false)[0];
  }

  /** What was cut off with its process must not surface in, or adopt the calls of, a later turn. */
  forgetInterruptedTurn(): void {
    this.heldText = undefined;
    this.activeParentTools.clear();
    this.endReply();
  }

  /** Gives its failure, if that was held. */
  private endReply(): AgentEvent[] {
    const failure = this.heldFailure;
    this.hasCall = false;
    this.heldFailure = [];
    return failure;
  }

  private debug(line: string): void {
    this.callbacks.onDebug?.(line);
  }

  /** A sub-agent's text is never the answer, so it need not wait. */
  private takeText(text: string, uuid: string | undefined, parentId: string | null): AgentEvent[] {
    if (parentId)
      return [
        withoutUndefined({
          type: 'text_complete',
          text,
          uuid,
          isIntermediate: true,
          parentToolUseId: parentId,
        }),
      ];
    const earlier = this.flushPendingText(true);
    this.heldText = { text, uuid };
    return earlier;
  }

  private flushPendingText(isIntermediate: boolean): AgentEvent[] {
    if (!this.heldText) return [];
    const { text, uuid } = this.heldText;
    this.heldText = undefined;
    return [withoutUndefined({ type: 'text_complete', text, uuid, isIntermediate })];
  }

  private startTools(
    blocks: Parameters<typeof extractToolStarts>[0],
    parentId: string | null,
  ): AgentEventOf<'tool_start'>[] {
    const starts = extractToolStarts(blocks, parentId, this.toolIndex, this.activeParentTools);
    for (const start of starts)
      if (isSubagentTool(start.toolName)) this.activeParentTools.add(start.toolUseId);
    return starts;
  }

  private adaptAssistant(reply: AssistantMessage): AgentEvent[] {
    if (reply.isReplay) return [];
    const parentId = reply.parent_tool_use_id;
    if (reply.api_error === 'media_removed' && !parentId) return [removedMediaEvent(reply)];
    if (reply.error) {
      // A sub-agent's failure is the result of its call, and the main agent goes on from there.
      if (parentId) return [];
      // Half an answer is none, so that the message can be sent again.
      const text = this.flushPendingText(true);
      const failure = this.classifyErrorReply(reply.error, extractSdkErrorText(reply));
      if (!this.hasCall) return [...text, failure];
      this.heldFailure = [failure];
      return text;
    }
    if (reply.local_command_source) return commandAnswerEvents(reply);

    const { content, usage } = reply.message;
    const events: AgentEvent[] = [];
    if (parentId === null && usage) {
      this.lastAssistantUsage = usage;
      events.push(usageEventFromAssistantUsage(usage));
    }
    // The engine reports each block of a reply in a message of its own, which is one row of its transcript.
    const uuid = content.length === 1 ? reply.uuid : undefined;
    const text = content.map((block) => (block.type === 'text' ? block.text : '')).join('');
    const calls = content.filter((block) => block.type === 'tool_use');
    if (text) events.push(...this.takeText(text, uuid, parentId));
    if (calls.length > 0 && !parentId) {
      this.hasCall = true;
      events.push(...this.flushPendingText(true));
    }
    return [
      ...events,
      ...this.startTools(calls, parentId).map((start) => withoutUndefined({ ...start, uuid })),
    ];
  }

  private classifyErrorReply(errorCode: string, text: string | undefined): AgentEvent {
    const error = text ? parseError(text) : undefined;
    if (!error || error.code === 'unknown_error') return this.callbacks.mapSDKError(errorCode, text);
    agentTracer()
      .startSpan('claude.event_adapter.recovered_from_synthetic', {
        attributes: { 'error.code': error.code },
      })
      .end();
    return { type: 'typed_error', error };
  }

  private adaptStreamEvent({
    event,
    parent_tool_use_id: parentId,
  }: EngineMessageOf<'stream_event'>): AgentEvent[] {
    if (event.type === 'content_block_delta') {
      if (event.delta.type !== 'text_delta') return [];
      if (!this.firstTextLogged) logTurnStep('agent.first-text-delta');
      this.firstTextLogged = true;
      return [{ type: 'text_delta', text: event.delta.text, ...(parentId && { parentToolUseId: parentId }) }];
    }
    const block = event.type === 'content_block_start' ? event.content_block : undefined;
    this.debug(`stream_event: ${event.type}, content_type=${block?.type ?? 'n/a'}`);
    if (parentId) return block?.type === 'tool_use' ? this.startTools([block], parentId) : [];
    // The model is asked again only once its calls have ended. One that was cut off while it was streamed never starts.
    if (event.type === 'message_start') {
      this.activeParentTools.clear();
      return [...this.flushPendingText(true), { type: 'reply_started' }];
    }
    if (event.type === 'message_delta') return this.flushPendingText(event.delta.stop_reason === 'tool_use');
    if (block?.type === 'text') return this.flushPendingText(true);
    return block?.type === 'tool_use'
      ? [...this.flushPendingText(true), ...this.startTools([block], parentId)]
      : [];
  }

  private adaptUser(message: EngineMessageOf<'user'>): AgentEvent[] {
    if ('isReplay' in message && message.isReplay) return [];
    const { tool_use_result: value, parent_tool_use_id: parentId, uuid } = message;
    const content = message.message?.content;
    const blocks = (typeof content === 'string' ? [] : (content ?? [])).flatMap((block) =>
      block.type === 'tool_result' ? [block] : [],
    );
    if (blocks.length === 0 && value === undefined && !parentId) {
      return uuid && message.message ? [{ type: 'user_message_received', uuid }] : [];
    }
    const events = extractToolResults(blocks, parentId, value, this.toolIndex);
    for (const event of events) {
      if (event.type !== 'tool_result') continue;
      this.activeParentTools.delete(event.toolUseId);
      if (uuid && blocks.length === 1) event.uuid = uuid;
    }
    return events;
  }

  private adaptToolProgress(message: EngineMessageOf<'tool_progress'>): AgentEvent[] {
    const { tool_use_id: id, parent_tool_use_id: parentId } = message;
    return [
      { type: 'task_progress', toolUseId: parentId ?? id, elapsedSeconds: message.elapsed_time_seconds },
      // The engine's sign of life during a long call has an id of its own, which no result will ever close.
      ...(message.heartbeat ? [] : this.startTools([{ id, name: message.tool_name, input: {} }], parentId)),
    ];
  }

  private adaptResult(result: EngineMessageOf<'result'>): AgentEvent[] {
    this.debug(
      `result: subtype=${result.subtype}, errors=${result.subtype === 'success' ? 'none' : JSON.stringify(result.errors)}`,
    );
    // Delivering a context message ends in a result of its own. It made no request, so its zeros measure nothing.
    if (result.subtype === 'success' && result.num_turns === 0) return this.flushPendingText(false);

    const events = [
      ...this.flushPendingText(false),
      usageEventFromAssistantUsage(this.lastAssistantUsage ?? result.usage),
    ];
    if (result.subtype === 'success') return events;

    const errorText = result.errors.join(', ');
    if (result.subtype === 'error_during_execution' && errorText.includes('[ede_diagnostic]')) {
      this.debug(`Suppressing ede_diagnostic interrupt: ${errorText}`);
      return events;
    }
    return [
      ...events,
      buildWindowsSkillsDirError(errorText) ?? { type: 'error', message: errorText || 'Query failed' },
    ];
  }

  private adaptSystem(message: EngineMessageOf<'system'>): AgentEvent[] {
    switch (message.subtype) {
      case 'compact_boundary':
        return [compactBoundaryEvent(message)];
      case 'status':
        return this.adaptStatus(message.status);
      case 'session_state_changed':
        return [
          ...(message.state === 'idle' ? [...this.flushPendingText(false), ...this.endReply()] : []),
          { type: 'session_state', state: message.state },
        ];
      case 'task_notification':
        return [taskNotificationEvent(message)];
      case 'informational':
        // Nothing else tells why no answer follows, as when a hook of the user's has refused the message.
        return message.prevent_continuation ? [{ type: 'info', message: message.content.trim() }] : [];
      default:
        this.debug(`system:${message.subtype}`);
        return [];
    }
  }

  private adaptStatus(status: string | null): AgentEvent[] {
    if (status === 'compacting')
      return [{ type: 'system_status', status, message: 'Compacting conversation...' }];
    if (status !== 'requesting') return [];
    // The engine has gone on, whatever became of the reply before.
    this.endReply();
    logTurnStep('agent.thinking-emit');
    this.firstTextLogged = false;
    return [{ type: 'system_status', status, message: 'Thinking...' }];
  }
}
