/*
 * Reads the text out of a user row by turning both shapes of content, a bare string and a list of
 * blocks, into text blocks first.
 */
import type { TextBlock } from './content-block';
import type { UserEntry } from './session-entry';

export function userTextBlocks({ message: { content } }: UserEntry): TextBlock[] {
  if (typeof content === 'string') return [{ type: 'text', text: content }];
  return Array.isArray(content) ? content.filter((block) => block.type === 'text') : [];
}

/**
 * Empty when the row holds no text block, as with images alone.
 */
export function getUserRawText(entry: UserEntry): string {
  return userTextBlocks(entry)
    .map((block) => block.text)
    .join('\n');
}

/** What the user typed, untrimmed, for previews, search and titles. */
export function getUserVisibleText(entry: UserEntry): string {
  return getUserRawText(entry);
}
