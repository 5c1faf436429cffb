/*
 * Turns the blocks of an assistant entry into markdown for the clipboard, with a blank line
 * between blocks.
 */
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { AssistantEntry } from '@ostral/core/transcript/session-entry';

/**
 * Thinking leaves only a marker, and a tool call becomes its name above its input as JSON. Other
 * types give an empty list, so they leave no gap.
 */
function blockCopyText(block: ContentBlock): string[] {
  if (block.type === 'text') return [block.text];
  if (block.type === 'thinking') return ['> (thinking)'];
  if (block.type !== 'tool_use') return [];
  return [[`\`${block.name}\``, '```json', JSON.stringify(block.input, null, 2), '```'].join('\n')];
}

/** The whole entry as markdown, without what the agent thought. */
export function entryCopyText(entry: AssistantEntry): string {
  return blocksOf(entry).flatMap(blockCopyText).join('\n\n');
}
