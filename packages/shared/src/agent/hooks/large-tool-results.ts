import type { PostToolUseHookInput, SyncHookJSONOutput } from '@anthropic-ai/claude-agent-sdk';
import { isRecord } from '@ostral/core/json/is-record';
import type { LargeResponseResult } from '../../large-responses/handle-large-response';
import type { LargeResponseContext } from '../../large-responses/summarization-prompt';

/** Null when the text may stay as it is. */
export type OffloadResult = (
  text: string,
  context: LargeResponseContext,
) => Promise<LargeResponseResult | null>;

function isTextBlock(block: unknown): block is { type: 'text'; text: string } {
  return isRecord(block) && block.type === 'text' && typeof block.text === 'string';
}

/** Gives the model a summary and a file in place of an MCP tool's oversized text. Pictures stay. */
export async function offloadLargeToolResult(
  { tool_name: toolName, tool_input: input, tool_response: response }: PostToolUseHookInput,
  offload: OffloadResult,
): Promise<SyncHookJSONOutput> {
  const blocks: unknown[] = Array.isArray(response) ? response : [{ type: 'text', text: response }];
  const texts = blocks.filter(isTextBlock).map(({ text }) => text);
  const offloaded = await offload(texts.join('\n'), { toolName, input });
  if (!offloaded) return { continue: true };

  const updatedToolOutput = [
    { type: 'text', text: offloaded.message },
    ...blocks.filter((block) => !isTextBlock(block)),
  ];
  return { continue: true, hookSpecificOutput: { hookEventName: 'PostToolUse', updatedToolOutput } };
}
