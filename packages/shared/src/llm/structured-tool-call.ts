import type Anthropic from '@anthropic-ai/sdk';
import { sanitizeAnthropicPayload } from '@ostral/claude-agent-sdk/payload-sanitizer';
import { acceptsTemperature } from '@ostral/core/models/model-family';
import type { AnthropicConnectionAuth } from '../auth/connection-auth';
import { ANTHROPIC_OAUTH_BETA, createAnthropicClient } from './anthropic-client';

interface StructuredToolCall {
  baseUrl?: string;
  auth: AnthropicConnectionAuth;
  model: string;
  maxTokens: number;
  temperature?: number;
  system?: string;
  tool: Anthropic.Tool;
  messages: Anthropic.MessageParam[];
  timeoutMs?: number;
}

export class MissingToolCallError extends Error {}

/** Makes the model answer by calling `tool`, in one request, and gives that call's input unchecked. */
export async function callAnthropicStructuredTool(call: StructuredToolCall): Promise<unknown> {
  const { auth, tool, timeoutMs } = call;
  // The client library has no type for the temperature, but sends it.
  const request: Anthropic.MessageCreateParamsNonStreaming & { temperature?: number } = {
    model: call.model,
    max_tokens: call.maxTokens,
    temperature: acceptsTemperature(call.model) ? call.temperature : undefined,
    system: call.system || undefined,
    tools: [tool],
    tool_choice: { type: 'tool', name: tool.name },
    messages: call.messages,
  };
  const reply = await createAnthropicClient(auth, call.baseUrl).messages.create(
    sanitizeAnthropicPayload(request, { component: 'structured_tool_call' }).value,
    {
      maxRetries: 0,
      ...(timeoutMs !== undefined && { timeout: timeoutMs }),
      ...(auth.kind === 'authToken' &&
        auth.useOauthBetas && { headers: { 'anthropic-beta': ANTHROPIC_OAUTH_BETA } }),
    },
  );
  // The first half of a list would pass for all of it.
  if (reply.stop_reason === 'max_tokens')
    throw new MissingToolCallError(`The call of ${tool.name} was cut off`);
  for (const block of reply.content)
    if (block.type === 'tool_use' && block.name === tool.name) return block.input;
  throw new MissingToolCallError(`Anthropic response returned no tool_use block for ${tool.name}`);
}
