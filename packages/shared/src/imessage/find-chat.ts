/*
 * Finds the group chat whose members are exactly the given people. One query returns a row per
 * chat and member, the rows are gathered into chats by their guid, and the members of each chat
 * are compared with the recipients. Several matches are reported with their ids instead of one
 * being picked, and a failed query passes its reason on.
 */
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { type ChatDbQuery, type ChatReadFailure, queryChatDb, queryRows } from './chat-db';
import { isHandle, isSameHandle } from './targets';

interface GroupChat {
  chatId: string;
  displayName: string | null;
  /** As Messages stores them. */
  memberHandles: string[];
}

export type GroupChatOutcome =
  | ({ status: 'resolved' } & GroupChat)
  | { status: 'ambiguous'; chatIds: string[] }
  | { status: 'not_found' }
  | { status: 'failed'; reason: ChatReadFailure };

/**
 * The subquery leaves out chats with fewer than two distinct handles, so a one-to-one chat is no
 * candidate.
 */
const GROUP_MEMBERS_SQL = `
  SELECT c.guid AS guid, c.display_name AS displayName, h.id AS handle
  FROM chat c
  JOIN chat_handle_join chj ON chj.chat_id = c.ROWID
  JOIN handle h ON h.ROWID = chj.handle_id
  WHERE c.ROWID IN (SELECT chat_id FROM chat_handle_join GROUP BY chat_id HAVING COUNT(DISTINCT handle_id) >= 2)`;

function areSamePeople(handles: readonly string[], others: readonly string[]): boolean {
  const isAmong = (people: readonly string[]) => (handle: string) =>
    people.some((person) => isSameHandle(person, handle));
  // Both directions are needed. With members A, B, C and recipients A, B, each recipient is a
  // member, and only the first check notices C. Order and repeated handles make no difference.
  return handles.every(isAmong(others)) && others.every(isAmong(handles));
}

function groupByChat(rows: Record<string, unknown>[]): GroupChat[] {
  const chats = new Map<string, GroupChat>();
  for (const row of rows) {
    const chatId = trimmedText(row.guid);
    const handle = trimmedText(row.handle);
    if (!chatId || !handle) continue;
    const chat: GroupChat = chats.get(chatId) ?? { chatId, displayName: null, memberHandles: [] };
    // The name comes with each member's row; the first one found is kept.
    chat.displayName ??= trimmedText(row.displayName) ?? null;
    chat.memberHandles.push(handle);
    chats.set(chatId, chat);
  }
  return [...chats.values()];
}

/** Only an exact match counts: a message for these people must not reach a larger group, or miss one of them. */
export async function findChatByMembers(
  recipients: readonly string[],
  query: ChatDbQuery = queryChatDb,
): Promise<GroupChatOutcome> {
  // The length is checked apart because every() is true for an empty list. Both checks come before
  // the query, so no process is started in vain.
  if (recipients.length === 0 || !recipients.every(isHandle)) return { status: 'not_found' };
  const found = await queryRows(query, GROUP_MEMBERS_SQL);
  if (!found.ok) return { status: 'failed', reason: found.reason };

  const matches = groupByChat(found.rows).filter(({ memberHandles }) =>
    areSamePeople(memberHandles, recipients),
  );
  if (matches.length > 1) return { status: 'ambiguous', chatIds: matches.map(({ chatId }) => chatId) };
  return matches[0] ? { status: 'resolved', ...matches[0] } : { status: 'not_found' };
}
