import type { ContentBlock } from './content-block';
import type { SessionEntry } from './session-entry';

/** A changed transcript, told to somebody who has the one before. */
export interface EntriesChange {
  /** The transcript that it builds on. */
  base: { count: number; lastUuid?: string };
  /** In order: the new entries, and the ranges of the base that stay as they are. */
  parts: (SessionEntry | [start: number, end: number])[];
}

function shownBlock(block: ContentBlock): unknown {
  if (block?.type === 'text') return [block.type, block.text];
  if (block?.type !== 'tool_result') return block;
  return [block.type, block.tool_use_id, Boolean(block.is_error), shownContent(block.content ?? '')];
}

function shownContent(content: string | ContentBlock[]): unknown {
  if (typeof content === 'string') return [['text', content]];
  return Array.isArray(content) ? content.map(shownBlock) : content;
}

/** What a page shows of a row. The engine's copy of it also holds token counts, times and the like. */
function shownPartOf(entry: SessionEntry): unknown {
  if (entry.type === 'system') return entry;
  const { type, parent_tool_use_id, message } = entry;
  if (type === 'user')
    return [type, parent_tool_use_id, entry.isSynthetic, entry.ostral, shownContent(message?.content)];
  const isFinal = Boolean(entry.message?.stop_reason) && entry.message.stop_reason !== 'tool_use';
  return [type, parent_tool_use_id, isFinal, shownContent(message?.content)];
}

function isShownAlike(before: SessionEntry, after: SessionEntry): boolean {
  if (before === after) return true;
  return (
    before.uuid === after.uuid && JSON.stringify(shownPartOf(before)) === JSON.stringify(shownPartOf(after))
  );
}

export function describeEntriesChange(
  before: readonly SessionEntry[],
  after: readonly SessionEntry[],
): EntriesChange {
  const indexByUuid = new Map(before.map(({ uuid }, index) => [uuid, index]));
  const parts: EntriesChange['parts'] = [];
  let next = 0;
  for (const entry of after) {
    // The engine can repeat a uuid, so the row in its place goes first.
    const index = before[next]?.uuid === entry.uuid ? next : indexByUuid.get(entry.uuid);
    const known = index === undefined ? undefined : before[index];
    if (index !== undefined) next = index + 1;
    const range = parts.at(-1);
    if (index === undefined || !known || !isShownAlike(known, entry)) parts.push(entry);
    else if (Array.isArray(range) && range[1] === index) range[1] = next;
    else parts.push([index, next]);
  }
  return { base: { count: before.length, lastUuid: before.at(-1)?.uuid }, parts };
}

export function canApplyEntriesChange(
  entries: readonly SessionEntry[],
  { base }: Pick<EntriesChange, 'base'>,
): boolean {
  return entries.length === base.count && entries.at(-1)?.uuid === base.lastUuid;
}

export function applyEntriesChange(
  entries: readonly SessionEntry[],
  { parts }: EntriesChange,
): SessionEntry[] {
  return parts.flatMap((part) => (Array.isArray(part) ? entries.slice(...part) : part));
}
