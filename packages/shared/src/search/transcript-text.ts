import { basename } from 'node:path';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';

const CONTENT_CAP = 5000;

function entryText(entry: SessionEntry): string {
  if (entry.type !== 'system') return visibleSessionEntryText(entry);
  const { header, message, plan_text }: Record<string, unknown> = { ...entry };
  return [header, message, plan_text].filter((text) => typeof text === 'string').join('\n');
}

/** What stands on the tiles of attached files and the cards of finished ones. */
function cardTexts(entry: SessionEntry): (string | undefined)[] {
  const attachments = (entry.type === 'user' && entry.ostral?.attachments) || [];
  const results = blocksOf(entry).flatMap(
    (block) => (block.type === 'tool_use' && parseWorkResultToolCall(block.name, block.input)) || [],
  );
  return [
    ...attachments.map(({ name }) => name),
    ...results.flatMap((result) => [
      result.variant === 'file' ? basename(result.filePath) : result.url,
      result.title,
      result.summary,
    ]),
  ];
}

/** All that is shown of a conversation. The name of a file from a Mac may have "é" as two characters, which are one here. */
export function conversationText(entries: readonly SessionEntry[]): string {
  return entries
    .filter((entry) => entry.type !== 'user' || isUserMessage(entry))
    .flatMap((entry) => [entryText(entry), ...cardTexts(entry)])
    .filter(Boolean)
    .join('\n')
    .normalize('NFC');
}

/** The newest part of the conversation, in the order in which it was said. */
export function extractConversationText(entries: readonly SessionEntry[]): string {
  const pieces: string[] = [];
  let room = CONTENT_CAP;
  for (const entry of entries.toReversed()) {
    if (room === 0) break;
    const counts = entry.type === 'assistant' || isUserMessage(entry);
    const piece = counts ? entryText(entry).slice(0, room) : '';
    if (piece) pieces.push(piece);
    room -= piece.length;
  }
  return pieces.reverse().join('\n');
}
