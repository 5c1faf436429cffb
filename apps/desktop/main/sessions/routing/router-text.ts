/*
 * Cuts text to a limit and draws the plain text out of a tool result.
 */
import type { ToolResultBlock } from '@ostral/core/transcript/content-block';

const TRUNCATION_ROOM = 16;

export function truncateForRouter(text: string, limit: number): string {
  // The mark takes 12 characters with its line break, so the 16 set aside keep the result within
  // the limit: at 100, at most 84 + 12 = 96.
  return text.length <= limit ? text : `${text.slice(0, limit - TRUNCATION_ROOM).trimEnd()}\n[truncated]`;
}

export function toolResultText({ content }: ToolResultBlock): string {
  if (!Array.isArray(content)) return typeof content === 'string' ? content : '';
  return content
    .map((block) => (block.type === 'text' ? block.text : ''))
    .join('\n')
    .trim();
}
