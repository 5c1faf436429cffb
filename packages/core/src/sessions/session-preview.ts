import { blocksOf } from '../transcript/entry-blocks';
import { isOstralErrorEntry, isSystemSubtypeEntry } from '../transcript/entry-predicates';
import type { SessionEntry, SystemEntry } from '../transcript/session-entry';
import type { LastMessageRole } from './session-fields';

export const SESSION_PREVIEW_MAX_LENGTH = 150;

/** What a user or an assistant row says, without what the agent thought and did. */
export function visibleSessionEntryText(entry: SessionEntry): string {
  const texts = blocksOf(entry).flatMap((block) =>
    block.type === 'text' && typeof block.text === 'string' ? block.text : [],
  );
  return texts.join('\n').trim();
}

/** The start of the last message that has any visible text. */
export function deriveSessionPreview(entries: readonly SessionEntry[]): string | undefined {
  const latest = entries.findLast((entry) => visibleSessionEntryText(entry) !== '');
  return latest && visibleSessionEntryText(latest).slice(0, SESSION_PREVIEW_MAX_LENGTH);
}

/** Whether the agent failed, or was kept from its work by anything but the user's stop, whose notice is no warning. */
export function isFailure(entry: SessionEntry): entry is SystemEntry<'ostral_error' | 'ostral_notice'> {
  if (isSystemSubtypeEntry(entry, 'ostral_notice'))
    return entry.level === 'warning' && entry.actions !== undefined;
  return isOstralErrorEntry(entry);
}

export function deriveLastMessageRole(entries: readonly SessionEntry[]): LastMessageRole | undefined {
  const latest = entries.findLast((entry) => entry.type !== 'system' || isFailure(entry));
  return latest?.type === 'system' ? 'error' : latest?.type;
}
