import type { AssistantEntry, SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { getUserVisibleText } from '@ostral/core/transcript/user-text';

const CONTENT_CAP = 5000;

function assistantText(entry: AssistantEntry): string {
  // A row read from a damaged transcript may lack its message.
  const content = entry.message?.content;
  return Array.isArray(content)
    ? content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n')
    : '';
}

export function entryText(entry: SessionEntry): string {
  if (entry.type === 'assistant') return assistantText(entry).trim();
  if (entry.type === 'user') return getUserVisibleText(entry).trim();
  if ('message' in entry && typeof entry.message === 'string') return entry.message;
  return 'plan_text' in entry && typeof entry.plan_text === 'string' ? entry.plan_text : '';
}

/** The uuid of the last assistant row that has text. */
export function lastFinalAssistantUuid(entries: readonly SessionEntry[]): string | undefined {
  return entries.findLast((entry) => entry.type === 'assistant' && entryText(entry) !== '')?.uuid;
}

/** False for the context message that goes ahead of the user's own. */
export function isVisibleUserEntry(entry: UserEntry): boolean {
  return !(entry.isSynthetic && 'shouldQuery' in entry && entry.shouldQuery === false);
}

/** The newest part of the conversation, in the order in which it was said. */
export function extractConversationText(entries: readonly SessionEntry[]): string {
  const pieces: string[] = [];
  let room = CONTENT_CAP;
  for (const entry of entries.toReversed()) {
    if (room === 0) break;
    const counts = entry.type === 'assistant' || (entry.type === 'user' && isVisibleUserEntry(entry));
    const piece = counts ? entryText(entry).slice(0, room) : '';
    if (piece) pieces.push(piece);
    room -= piece.length;
  }
  return pieces.reverse().join('\n');
}
