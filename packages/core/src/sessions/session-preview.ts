import { isRecord } from '../json/is-record';
import type { SessionEntry } from '../transcript/session-entry';
import { getUserVisibleText } from '../transcript/user-text';
import type { LastMessageRole } from './session-fields';

export const SESSION_PREVIEW_MAX_LENGTH = 150;

export function assistantVisibleText(entry: SessionEntry): string {
  if (entry.type !== 'assistant') return '';
  // Rows come from the engine's files unchecked, so the content may have any shape.
  const content: unknown = entry.message.content;
  if (typeof content === 'string') return content.trim();
  if (!Array.isArray(content)) return '';
  return content
    .flatMap((block) =>
      isRecord(block) && block.type === 'text' && typeof block.text === 'string' ? block.text : [],
    )
    .join('\n')
    .trim();
}

export function visibleSessionEntryText(entry: SessionEntry): string {
  return entry.type === 'user' ? getUserVisibleText(entry).trim() : assistantVisibleText(entry);
}

/** The start of the last message that has any visible text. */
export function deriveSessionPreview(entries: readonly SessionEntry[]): string | undefined {
  const latest = entries.findLast((entry) => visibleSessionEntryText(entry) !== '');
  return latest && visibleSessionEntryText(latest).slice(0, SESSION_PREVIEW_MAX_LENGTH);
}

export function deriveLastMessageRole(entries: readonly SessionEntry[]): LastMessageRole | undefined {
  const latest = entries.findLast((entry) => entry.type !== 'system' || entry.subtype === 'ostral_error');
  return latest?.type === 'system' ? 'error' : latest?.type;
}
