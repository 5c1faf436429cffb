import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { truncate } from '@ostral/core/text/truncate';
import { ASK_USER_QUESTION_TOOL_NAME } from '@ostral/core/tools/ask-user-question';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { Turn } from '@ostral/core/transcript/turns';

/** Of the engine's and the chat's own tools, those that change more than the conversation. */
const LASTING_TOOLS = new Set([
  // What a sub-agent did is not in a chat that is read from disk.
  'Agent',
  'Bash',
  'Write',
  'Edit',
  'MultiEdit',
  'NotebookEdit',
  ASK_USER_QUESTION_TOOL_NAME,
  'mcp__session__apple_notes_create_note',
  'mcp__session__apple_notes_append_note',
  'mcp__session__save_to_crm',
]);
/** What these show in the chat goes with the attempt. */
const CHAT_SERVERS = new Set(['session', 'action_cards']);
const MAX_CALLS = 100;
const MAX_TEXT_LENGTH = 300;
/** The engine writes so of a call that a stop has ended, and bids the agent to wait. A refusal has words of our own. */
const STOPPED = "doesn't want to proceed with this tool use";

function isLasting(toolName: string): boolean {
  const tool = parseQualifiedToolName(toolName);
  return LASTING_TOOLS.has(toolName) || (tool !== null && !CHAT_SERVERS.has(tool.serverSlug));
}

function outcomeOf({ name, input }: ToolUseBlock, result: ToolResultBlock | undefined): string {
  const text = JSON.stringify(result?.content ?? '');
  if (!result || (result.is_error && text.includes(STOPPED))) return ' (cut short)';
  // The user may have refused it.
  if (result.is_error) return ` (failed: ${truncate(text, MAX_TEXT_LENGTH)})`;
  if (input.run_in_background) return ' (no longer running)';
  return name === ASK_USER_QUESTION_TOOL_NAME ? ` (answered: ${text})` : '';
}

/** A retry takes the agent back to before its first attempt. Without this, it would do all of that a second time. */
export function describeEarlierAttempt({ rows }: Turn): OstralContextBlock | undefined {
  const blocks = rows.flatMap(blocksOf);
  const results = new Map(
    blocks.flatMap((block) => (block.type === 'tool_result' ? [[block.tool_use_id, block]] : [])),
  );
  const calls = blocks.flatMap((block) => {
    if (block.type !== 'tool_use' || !isLasting(block.name)) return [];
    const input = truncate(JSON.stringify(block.input), MAX_TEXT_LENGTH);
    return `- ${onOneLine(`${block.name} ${input}${outcomeOf(block, results.get(block.id))}`)}`;
  });
  if (calls.length === 0) return undefined;
  const text = [
    'You had begun to work on what follows when that attempt was cut short. It is no longer in this conversation, but what it did has stayed. Its sub-agents and background commands have ended; a program that it detached, as with "&", may still run. Look at what is there, and do nothing twice that must happen only once. Its last calls were:',
    ...calls.slice(-MAX_CALLS),
  ];
  return createOstralContextBlock('earlier_attempt', text.join('\n'));
}
