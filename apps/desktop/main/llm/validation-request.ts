import type Anthropic from '@anthropic-ai/sdk';
import { sanitizeAnthropicPayload } from '@ostral/claude-agent-sdk/payload-sanitizer';
import type { LlmOutcome } from '@ostral/contract/rpc/llm';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { refused, SUCCEEDED } from './outcome';

/** The smallest request that only a model with tool support accepts. */
export async function sendValidationRequest(client: Anthropic, model: string): Promise<void> {
  const request: Anthropic.MessageCreateParamsNonStreaming = {
    model,
    max_tokens: 16,
    messages: [{ role: 'user', content: 'hi' }],
    tools: [
      {
        name: 'test_tool',
        description: 'Test tool for validation',
        input_schema: { type: 'object', properties: {} },
      },
    ],
  };
  await client.messages.create(
    sanitizeAnthropicPayload(request, { component: 'llm_connection_validation' }).value,
  );
}

/** Stops at the first model that fails. */
export async function validateModels(client: Anthropic, models: readonly string[]): Promise<LlmOutcome> {
  for (const model of models) {
    try {
      await sendValidationRequest(client, model);
    } catch (error) {
      return refused(`Model "${model}" failed validation: ${toErrorMessage(error).slice(0, 300)}`);
    }
  }
  return SUCCEEDED;
}
