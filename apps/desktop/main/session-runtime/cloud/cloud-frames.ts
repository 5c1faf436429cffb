/*
 * Translates the parsed frames of a cloud session's stream into agent events. Each frame is
 * checked against a schema chosen by its `type` and then mapped on its own, with no state kept
 * between frames. A frame that fits no schema yields no events, so new kinds of frame do not break
 * a turn.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { lenient } from '@ostral/core/json/lenient';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { z } from 'zod';
import type { StreamBlock } from './server-sent-events';

/**
 * A field read through these may be absent without the whole frame being rejected, so the mapping
 * has to cope with undefined.
 */
const text = lenient(z.string());
const tokens = lenient(z.number());

/**
 * What is not lenient here is required: a tool call without a name, or a usage frame without
 * `model_usage`, is dropped.
 */
const frameSchema = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('agent.tool_use'),
    name: z.string().min(1),
    id: text,
    input: lenient(z.record(z.string(), z.unknown())),
  }),
  z.object({ type: z.literal('agent.message'), content: z.array(z.object({ type: text, text })) }),
  z.object({
    type: z.literal('span.model_request_end'),
    model_usage: z.object({
      input_tokens: tokens,
      cache_read_input_tokens: tokens,
      cache_creation_input_tokens: tokens,
    }),
  }),
  z.object({ type: z.literal('session.error'), error: lenient(z.object({ type: text })) }),
]);
const errorFrameSchema = z.object({ message: text });

function mapFrame(frame: z.infer<typeof frameSchema>): AgentEvent[] {
  switch (frame.type) {
    case 'agent.tool_use': {
      // Without an id the tool's name stands in, so that the start and the result still carry the
      // same one.
      const call = { toolName: frame.name, toolUseId: frame.id ?? frame.name };
      // A cloud tool's output is not on this stream. Closing the call at once leaves nothing pending in the turn.
      return [
        { type: 'tool_start', ...call, input: frame.input ?? {} },
        { type: 'tool_result', ...call, result: '', isError: false },
      ];
    }
    case 'agent.message': {
      // Blocks other than text count as empty, and a message with no text at all gives no event.
      const joined = frame.content.map((block) => (block.type === 'text' && block.text) || '').join('');
      return joined ? [{ type: 'text_complete', text: joined }] : [];
    }
    case 'span.model_request_end': {
      const { input_tokens, cache_read_input_tokens, cache_creation_input_tokens } = frame.model_usage;
      // `inputTokens` is present even when the count is missing: an empty `model_usage` gives just
      // `{ inputTokens: 0 }`.
      const usage = withoutUndefined({
        inputTokens: input_tokens ?? 0,
        rawInputTokens: input_tokens,
        cacheReadTokens: cache_read_input_tokens,
        cacheCreationTokens: cache_creation_input_tokens,
      });
      return [{ type: 'usage_update', usage }];
    }
    case 'session.error':
      return [{ type: 'error', message: `cloud session error: ${frame.error?.type ?? 'unknown'}` }];
  }
}

export function toAgentEvents({ isError, frame }: StreamBlock): AgentEvent[] {
  // The stream's error mark decides before the frame's own `type` is looked at.
  if (isError)
    return [
      {
        type: 'error',
        message: errorFrameSchema.safeParse(frame).data?.message ?? 'thin-cloud stream error',
      },
    ];
  const known = frameSchema.safeParse(frame);
  return known.success ? mapFrame(known.data) : [];
}
