/*
 * Turns single engine messages into the application's own events, for token usage, compaction,
 * limits, removed files, command answers, task notices and goals. The functions keep no state and
 * do not call one another, so they can run in any order. Those that may find nothing to report
 * return an array, which is then empty; the others return exactly one event. Fields that the
 * engine may leave out are read defensively, even where the SDK's types promise them.
 */
import type {
  SDKCompactBoundaryMessage,
  SDKRateLimitEvent,
  SDKTaskNotificationMessage,
} from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { optionalNumber, optionalString } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { AssistantMessage, AttachmentMessage } from './engine-message';

export interface TokenUsage {
  input_tokens: number;
  cache_read_input_tokens?: number | null;
  cache_creation_input_tokens?: number | null;
}

/**
 * The three counts are added as separate shares of the prompt, with null or absent cache counts as
 * zero. With 10 fresh, 200 read and 30 created tokens, `inputTokens` and `contextInputTokens` are
 * 240, while `rawInputTokens` stays 10.
 */
export function usageEventFromAssistantUsage(usage: TokenUsage): AgentEvent {
  const cacheReadTokens = usage.cache_read_input_tokens ?? 0;
  const cacheCreationTokens = usage.cache_creation_input_tokens ?? 0;
  const inputTokens = usage.input_tokens + cacheReadTokens + cacheCreationTokens;
  return {
    type: 'usage_update',
    usage: {
      inputTokens,
      rawInputTokens: usage.input_tokens,
      cacheReadTokens,
      cacheCreationTokens,
      contextInputTokens: inputTokens,
    },
  };
}

export function compactBoundaryEvent(message: SDKCompactBoundaryMessage): AgentEvent {
  // A boundary without metadata still gives an event, just with no details in it.
  const metadata: Partial<SDKCompactBoundaryMessage['compact_metadata']> = message.compact_metadata ?? {};
  return {
    type: 'compact_boundary',
    message: 'Compacted Conversation',
    uuid: message.uuid,
    compactMetadata: withoutUndefined({
      trigger: metadata.trigger || undefined,
      preTokens: metadata.pre_tokens,
      postTokens: metadata.post_tokens,
      durationMs: metadata.duration_ms,
    }),
  };
}

/** That of one model leaves the others. */
const LIMITS_OF_ALL_MODELS = ['five_hour', 'seven_day'];

export function limitEvents({ rate_limit_info: limit }: SDKRateLimitEvent): AgentEvent[] {
  // `resetsAt` is in seconds and `until` in milliseconds, so 1,700,000,000 becomes
  // 1,700,000,000,000. A rejected request gives no event while overage covers it, nor when the
  // reset time is absent, since there would be no moment to wait for.
  const { status, rateLimitType = '', resetsAt, isUsingOverage } = limit;
  const isReached = status === 'rejected' && !isUsingOverage && LIMITS_OF_ALL_MODELS.includes(rateLimitType);
  return isReached && resetsAt ? [{ type: 'limit_reached', until: resetsAt * 1000 }] : [];
}

/** It has the form of a failed reply, but the engine asks again without the file, and the turn goes on. */
export function removedMediaEvent({ api_error_params: params }: AssistantMessage): AgentEvent {
  const file = params?.media === 'image' ? 'An image' : 'A document';
  return {
    type: 'info',
    message: `${file} could not be read by the model, so the agent went on without it.`,
  };
}

/** The engine's transcript does not show these words of its own, so they are the application's to keep. */
export function commandAnswerEvents({ message: { content } }: AssistantMessage): AgentEvent[] {
  // Blocks other than text count as empty. The prefix is removed only at the very start, so
  // "Error: Nothing to do" is shown as "Nothing to do"; an answer that is blank after that gives
  // no event.
  const answer = content.map((block) => (block.type === 'text' ? block.text : '')).join('');
  const message = answer.replace(/^Error: /, '').trim();
  // A goal that was set has a row of its own.
  return message && !message.startsWith('Goal set:') ? [{ type: 'info', message }] : [];
}

export function taskNotificationEvent(message: SDKTaskNotificationMessage): AgentEvent {
  const { usage } = message;
  return withoutUndefined({
    type: 'task_notification',
    taskId: message.task_id,
    originToolUseId: message.tool_use_id,
    status: message.status,
    outputFile: message.output_file,
    summary: message.summary,
    usage: usage && {
      totalTokens: usage.total_tokens,
      toolUses: usage.tool_uses,
      durationMs: usage.duration_ms,
    },
    // The engine reports any call of some seconds like a task, but only one in the background leaves a file.
    skipTranscript: message.output_file ? message.skip_transcript : true,
  });
}

/**
 * An attachment is a loose record, so its type, condition and `met` are checked first, and one
 * that fails is ignored. The remaining fields are optional and do not stop the event.
 */
export function goalStatusEvents({ attachment = {}, uuid, timestamp }: AttachmentMessage): AgentEvent[] {
  const { type, condition, met, sentinel } = attachment;
  if (type !== 'goal_status' || typeof condition !== 'string' || typeof met !== 'boolean') return [];
  return [
    withoutUndefined({
      type: 'goal_status',
      condition,
      met,
      sentinel: typeof sentinel === 'boolean' ? sentinel : undefined,
      reason: optionalString(attachment.reason),
      iterations: optionalNumber(attachment.iterations),
      durationMs: optionalNumber(attachment.durationMs),
      tokens: optionalNumber(attachment.tokens),
      uuid: optionalString(uuid),
      timestamp: optionalString(timestamp),
    }),
  ];
}
