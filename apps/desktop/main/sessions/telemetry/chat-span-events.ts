/*
 * Translates an agent event into the name and attributes of an event on the chat span. It keeps no
 * state and touches no span: RuntimeChatTrace calls it for the events it observes, strips
 * undefined attributes from the result and adds it to its own span.
 */
import type { Attributes } from '@opentelemetry/api';
import type { AgentEvent } from '@ostral/core/agent/agent-event';

/** The event that the chat span gets for an agent event, if any. */
export function chatSpanEvent(event: AgentEvent): [name: string, attributes: Attributes] | undefined {
  switch (event.type) {
    case 'error':
      return ['agent_error', { 'error.message': event.message }];
    case 'typed_error': {
      // The defaults keep both optional fields present as empty strings. Details become one
      // string, so ['a', 'b'] is recorded as 'a; b'.
      const { code, title, message, originalError = '', details = [] } = event.error;
      return [
        'agent_typed_error',
        {
          'error.code': code,
          'error.title': title,
          'error.message': message,
          'error.original_error': originalError,
          'error.details': details.join('; '),
        },
      ];
    }
    case 'usage_update':
      // Counts that the engine left out may be undefined here, because the caller drops such
      // attributes before recording them.
      return [
        'usage_update',
        {
          'llm.input_tokens': event.usage.inputTokens,
          'llm.raw_input_tokens': event.usage.rawInputTokens,
          'llm.cache_read_tokens': event.usage.cacheReadTokens,
          'llm.cache_creation_tokens': event.usage.cacheCreationTokens,
          'llm.context_input_tokens': event.usage.contextInputTokens,
        },
      ];
    case 'system_status':
      return ['sdk_system_status', { message: event.message, status: event.status }];
    case 'compact_boundary':
      return [
        'sdk_compact_boundary',
        {
          message: event.message,
          'sdk.compact_boundary.uuid': event.uuid,
          'sdk.compact_boundary.pre_tokens': event.compactMetadata.preTokens,
          'sdk.compact_boundary.post_tokens': event.compactMetadata.postTokens,
          'sdk.compact_boundary.duration_ms': event.compactMetadata.durationMs,
        },
      ];
    case 'info':
      return ['sdk_info', { message: event.message }];
    case 'task_backgrounded':
      return ['task_backgrounded', { 'task.id': event.taskId, 'tool.use_id': event.toolUseId }];
    // Tool starts and results end up here too: they get spans of their own from
    // RuntimeToolSpanTracker, not events on the chat span.
    default:
      return undefined;
  }
}
