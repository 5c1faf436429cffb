import { isRecord } from '../json/is-record';
import type { ContentBlock } from './content-block';
import type { SessionEntry } from './session-entry';

/** The blocks of a row. Plain text counts as one, and what a damaged transcript holds in their place is left out. */
export function blocksOf(entry: SessionEntry): ContentBlock[] {
  if (entry.type === 'system') return [];
  // A row read from a damaged transcript may lack its message.
  const content = entry.message?.content;
  if (typeof content === 'string') return content ? [{ type: 'text', text: content }] : [];
  return Array.isArray(content) ? content.filter((block) => isRecord(block)) : [];
}

/** The tool calls that were refused or went wrong. */
export function failedCallIds(entries: readonly SessionEntry[]): Set<string> {
  return new Set(
    entries
      .flatMap(blocksOf)
      .flatMap((block) => (block.type === 'tool_result' && block.is_error ? block.tool_use_id : [])),
  );
}

/** By the id of its call. */
export function toolResultsOf(entries: readonly SessionEntry[]) {
  return new Map(
    entries
      .flatMap(blocksOf)
      .flatMap((block) => (block.type === 'tool_result' ? [[block.tool_use_id, block] as const] : [])),
  );
}

/** Finds the tool calls of a row, each with its result once there is one. */
export function toolCallsOf(entries: readonly SessionEntry[]) {
  const results = toolResultsOf(entries);
  return (entry: SessionEntry) =>
    blocksOf(entry).flatMap((block) =>
      block.type === 'tool_use' ? { toolUse: block, result: results.get(block.id) } : [],
    );
}
