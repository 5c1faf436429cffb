import { getLeadingSlashCommandName } from '@ostral/core/agent/slash-commands';
import { isRecord } from '@ostral/core/json/is-record';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemSubtype } from '@ostral/core/transcript/system-subtypes';
import { isSetback, isUserMessage, readTurns } from '@ostral/core/transcript/turns';

type Placement = 'before' | 'after';

/** A row that the application owns, with its place among the engine's rows. */
export interface OstralTranscriptInsertion {
  /** Tool-use anchors come from the legacy migration only. */
  anchor: { uuid: string; placement: Placement } | { toolUseId: string; placement: Placement };
  /**
   * The engine's row that follows, or null at the end. The one before can be a reply cut short, to which the engine gives
   * a new uuid. Absent in older sidecars.
   */
  nextUuid?: string | null;
  entry: SessionEntry;
}

export const OSTRAL_TRANSCRIPT_INSERTION_SUBTYPES: ReadonlySet<string> = new Set<SystemSubtype>([
  'action_card_resolution',
  'awaited_reply_resolution',
  'task_contract_confirmation',
  'task_contract_confirmation_resolution',
  'ostral_error',
  'ostral_notice',
  'ostral_plan_resolution',
]);

/**
 * Whether the application owns a row: for good if the engine never writes it, and otherwise until it has. The row of
 * a message that the engine did take up after all is dropped for the engine's own when the two are merged.
 */
export function isOstralTranscriptInsertionEntry(entry: SessionEntry): boolean {
  if (entry.isKept || (entry.type === 'user' && entry.isUnsent)) return true;
  return entry.type === 'system' && OSTRAL_TRANSCRIPT_INSERTION_SUBTYPES.has(entry.subtype);
}

/** The rows of a sub-agent are in a transcript of its own. */
function isEngineRow(entry: SessionEntry): boolean {
  const isNested = entry.type !== 'system' && Boolean(entry.parent_tool_use_id);
  return Boolean(entry.uuid) && !isNested && !isOstralTranscriptInsertionEntry(entry);
}

function entryContainsToolUseId(entry: SessionEntry, toolUseId: string): boolean {
  return blocksOf(entry).some(
    (block) =>
      (block.type === 'tool_use' && block.id === toolUseId) ||
      (block.type === 'tool_result' && block.tool_use_id === toolUseId),
  );
}

function findSdkUuidByToolUseId(
  entries: readonly SessionEntry[],
  toolUseId: string,
  placement: Placement,
): string | undefined {
  const holdsCall = (entry: SessionEntry) => Boolean(entry.uuid) && entryContainsToolUseId(entry, toolUseId);
  return (placement === 'before' ? entries.find(holdsCall) : entries.findLast(holdsCall))?.uuid;
}

/**
 * The messages that the engine has taken up, but may not have written down when it ended. Until one is answered, the
 * application keeps it as well. The engine gives a command a row of its own making.
 */
export function messagesAtRisk(entries: readonly SessionEntry[]): ReadonlySet<SessionEntry> {
  const messages = readTurns(entries).flatMap(({ message, answer }) => (message && !answer ? message : []));
  return new Set(
    messages.filter(
      (message) => isUserMessage(message) && !getLeadingSlashCommandName(visibleSessionEntryText(message)),
    ),
  );
}

/** Anchors each application row after the engine row before it, or else before the first engine row. */
export function buildOstralTranscriptInsertions(
  entries: readonly SessionEntry[],
): OstralTranscriptInsertion[] | undefined {
  const atRisk = messagesAtRisk(entries);
  const firstEngineRow = entries.find(isEngineRow);
  if (!firstEngineRow) return undefined;
  let anchor: OstralTranscriptInsertion['anchor'] = { uuid: firstEngineRow.uuid, placement: 'before' };
  const insertions: OstralTranscriptInsertion[] = [];
  let waiting: OstralTranscriptInsertion[] = [];
  for (const entry of entries) {
    if (isOstralTranscriptInsertionEntry(entry)) {
      waiting.push({ anchor, entry });
    } else if (isEngineRow(entry)) {
      const nextUuid = entry.uuid;
      insertions.push(...waiting.map((insertion) => ({ ...insertion, nextUuid })));
      waiting =
        entry.type === 'user' && atRisk.has(entry) ? [{ anchor, entry: { ...entry, isUnsent: true } }] : [];
      anchor = { uuid: nextUuid, placement: 'after' };
    }
  }
  insertions.push(...waiting.map((insertion) => ({ ...insertion, nextUuid: null })));
  return insertions.length > 0 ? insertions : undefined;
}

/**
 * For a transcript that cannot be read just now: what is stored of it, and the messages sent since. Of the user's messages,
 * `entries` holds only those that are in no transcript, or none yet.
 */
export function addMessagesAtEnd(
  insertions: readonly OstralTranscriptInsertion[] | undefined,
  entries: readonly SessionEntry[],
): OstralTranscriptInsertion[] | undefined {
  const messages = entries.filter(isUserMessage);
  const shown = new Set(entries.map(({ uuid }) => uuid));
  // A message that is sent anew takes the place of the first.
  const stored = (Array.isArray(insertions) ? insertions : [])
    .filter(isWellFormedInsertion)
    .filter(({ entry }) => entry.type !== 'user' || messages.length === 0 || shown.has(entry.uuid));
  const known = new Set(stored.map(({ entry }) => entry.uuid));
  const sent = messages
    .filter(({ uuid }) => !known.has(uuid))
    .map((entry): OstralTranscriptInsertion => {
      // Without a neighbour, it goes to the end.
      const anchor = { uuid: '', placement: 'after' } as const;
      return { anchor, nextUuid: null, entry: { ...entry, isUnsent: true } };
    });
  return stored.length + sent.length > 0 ? [...stored, ...sent] : undefined;
}

const answeredCallOf = (entry: SessionEntry) =>
  blocksOf(entry).flatMap((block) => (block.type === 'tool_result' ? block.tool_use_id : []))[0];

/** The engine makes up a result for a call whose own it has lost. */
function withoutMadeUpResults(
  entries: readonly SessionEntry[],
  own: readonly OstralTranscriptInsertion[],
): readonly SessionEntry[] {
  const kept = new Map(own.map(({ entry }) => [answeredCallOf(entry), entry.uuid]));
  kept.delete(undefined);
  if (kept.size === 0) return entries;
  return entries.filter((entry) => (kept.get(answeredCallOf(entry)) ?? entry.uuid) === entry.uuid);
}

/**
 * Places the application's rows between their neighbours, in their own order; none is shown twice. A message that the engine
 * never had and the word of a stop go right above the row that followed them, if the engine has that one, since it may have
 * finished a reply just then. Any other row goes right below the one before.
 */
export function applyOstralTranscriptInsertions(
  engineEntries: readonly SessionEntry[],
  insertions: readonly OstralTranscriptInsertion[] | undefined,
): SessionEntry[] {
  const own = Array.isArray(insertions) ? insertions.filter(isWellFormedInsertion) : [];
  const entries = withoutMadeUpResults(engineEntries, own);
  // The engine can repeat a uuid, and what belongs to it belongs to its first row.
  const indexes = new Map(entries.map(({ uuid }, index) => [uuid, index] as const).toReversed());
  const indexOf = (uuid: string | null | undefined) => (uuid ? indexes.get(uuid) : undefined);

  let latest = entries.length;
  const latestPlaces = new Map<OstralTranscriptInsertion, number>();
  for (const insertion of own.toReversed()) {
    const { nextUuid, entry } = insertion;
    latest = Math.min(latest, indexOf(nextUuid) ?? latest);
    latestPlaces.set(insertion, nextUuid === undefined ? entries.length : latest);
    latest = indexOf(entry.uuid) ?? latest;
  }

  let earliest = 0;
  const placed = new Map<number, SessionEntry[]>();
  for (const insertion of own) {
    const { anchor, nextUuid, entry } = insertion;
    const itself = indexOf(entry.uuid);
    if (itself !== undefined) {
      earliest = itself + 1;
      continue;
    }
    const neighbour = indexOf(
      'uuid' in anchor ? anchor.uuid : findSdkUuidByToolUseId(entries, anchor.toolUseId, anchor.placement),
    );
    const isAfter = anchor.placement === 'after';
    const followsReply = isSetback(entry) || isUserMessage(entry);
    const isNextKnown = nextUuid === null || indexOf(nextUuid) !== undefined;
    const isLate = isAfter && (neighbour === undefined || (followsReply && isNextKnown));
    const wanted = isLate
      ? latestPlaces.get(insertion)
      : neighbour !== undefined && neighbour + Number(isAfter);
    const place = Math.max(earliest, wanted || 0);
    if (followsReply) earliest = place;
    placed.set(place, [...(placed.get(place) ?? []), entry]);
  }
  const ownAt = (index: number) => placed.get(index) ?? [];
  return [...entries.flatMap((entry, index) => [...ownAt(index), entry]), ...ownAt(entries.length)];
}

/** For a part of a transcript: the insertions that are anchored in it. Any other would land at its end. */
export function insertionsAnchoredIn(
  entries: readonly SessionEntry[],
  insertions: readonly OstralTranscriptInsertion[] | undefined,
): OstralTranscriptInsertion[] {
  if (!Array.isArray(insertions)) return [];
  const present = new Set(entries.map((entry) => entry.uuid));
  return insertions
    .filter(isWellFormedInsertion)
    .filter(({ anchor }) => 'uuid' in anchor && present.has(anchor.uuid));
}

export function isWellFormedInsertion(insertion: OstralTranscriptInsertion): boolean {
  return isRecord(insertion) && isRecord(insertion.anchor) && isRecord(insertion.entry);
}
