/*
 * Reads messages from the Messages database: the latest of one conversation, or those that match a
 * search term. Both ways build an SQL condition and hand it to one shared query, which returns the
 * newest first and gives each row a readable body. Matching the term, dropping repeated photos and
 * cutting to the wanted number happen afterwards in memory. A failure comes back as a reason
 * beside an empty list.
 */
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { truncate } from '@ostral/core/text/truncate';
import { namePattern } from '@ostral/core/text/typed-pattern';
import { decodeAttributedBody } from './attributed-body';
import { type ChatDbQuery, type ChatReadFailure, queryChatDb, queryRows, sqlQuote } from './chat-db';
import { anyServiceVariant, type IMessageTarget, isSameHandleSql } from './targets';

const MAX_CONTEXT_MESSAGES = 10;
/** Many rows hold only a photo or nothing, so more are fetched than are kept. */
const FETCH_LIMIT = MAX_CONTEXT_MESSAGES * 6;
/**
 * Applies to the messages of a conversation; a search returns its bodies uncut.
 */
const MAX_CONTEXT_BODY_LENGTH = 2000;
export const SEARCH_FETCH_LIMIT = 1000;

/** In a message's text, each stands as an "object replacement character". */
const ATTACHMENTS = /\s*\uFFFC[\uFFFC\s]*/g;
/**
 * The same words stand for one attachment or many, so isOneMorePhoto can compare whole bodies.
 */
const SAID_OF_ATTACHMENTS = '[photos or files]';

/** Messages counts nanoseconds from the start of 2001. */
const APPLE_EPOCH_OFFSET_SEC = 978_307_200;
/**
 * Used in both directions: a stored date is divided by it before the offset is added, and a search
 * cut-off is multiplied by it after the offset was taken off. A stored 0 becomes 978,307,200, the
 * first second of 2001 in UTC.
 */
const NANOSECONDS = 1_000_000_000;

export interface ChatMessage {
  fromSelf: boolean;
  handle: string | null;
  body: string;
  /** ISO 8601. */
  timestamp: string;
}

export interface ChatSearchMatch {
  timestamp: string;
  chatName: string | null;
  sender: string;
  body: string;
}

type ChatReadReason = 'resolved' | ChatReadFailure;

function toMessage(row: Record<string, unknown>): ChatMessage & { chatName: string | null } {
  // The archived body is decoded only where the text column gives nothing. If both give nothing,
  // the body is empty and fetchNewest drops the message.
  const text = trimmedText(row.text) ?? decodeAttributedBody(trimmedText(row.bodyHex)) ?? '';
  // A run of attachment characters becomes one note, together with the blanks around it: "Hi" and
  // two photos give "Hi [photos or files]". Without a numeric time the message is dated to the
  // start of 1970.
  return {
    fromSelf: row.isFromMe === 1,
    handle: trimmedText(row.handle) ?? null,
    body: text.replace(ATTACHMENTS, ` ${SAID_OF_ATTACHMENTS} `).trim(),
    timestamp: new Date(typeof row.unixSec === 'number' ? row.unixSec * 1000 : 0).toISOString(),
    chatName: trimmedText(row.chatName) ?? null,
  };
}

/** The newest messages that have a text, without reactions and failed sends. */
async function fetchNewest(query: ChatDbQuery, condition: string, limit: number) {
  // The condition enters the SQL as it is, so callers must quote the texts in it. The LEFT JOIN
  // keeps messages that have no handle. The limit counts rows before those with an empty body are
  // dropped, so fewer may come back.
  const found = await queryRows(
    query,
    `SELECT m.is_from_me AS isFromMe, h.id AS handle, m.text AS text, hex(m.attributedBody) AS bodyHex,
       m.date / ${NANOSECONDS} + ${APPLE_EPOCH_OFFSET_SEC} AS unixSec, c.display_name AS chatName
     FROM message m
     JOIN chat_message_join cmj ON cmj.message_id = m.ROWID
     JOIN chat c ON c.ROWID = cmj.chat_id
     LEFT JOIN handle h ON h.ROWID = m.handle_id
     WHERE m.associated_message_type = 0 AND m.error = 0 AND ${condition}
     ORDER BY m.date DESC LIMIT ${limit}`,
  );
  return found.ok ? { ...found, rows: found.rows.map(toMessage).filter(({ body }) => body) } : found;
}

/** Each photo is a message of its own, and a dozen of them would push out what was said before. */
function isOneMorePhoto({ body, fromSelf, handle }: ChatMessage, newer: ChatMessage | undefined): boolean {
  // The rows run from new to old, so the newest photo of a run stays. A text or another sender in
  // between starts a new run.
  return (
    body === SAID_OF_ATTACHMENTS &&
    newer?.body === body &&
    newer.fromSelf === fromSelf &&
    newer.handle === handle
  );
}

function isOneOf(texts: string[]): string {
  return `IN (${[...new Set(texts)].map(sqlQuote).join(', ')})`;
}

function conversationCondition(target: IMessageTarget): string | undefined {
  if (target.kind === 'unsendable') return undefined;
  if (target.kind === 'chat') return `c.guid ${isOneOf([target.chatId, anyServiceVariant(target.chatId)])}`;
  // The count of 1 keeps out groups in which the person takes part as well; their messages would
  // otherwise mix with the private ones.
  return `c.ROWID IN (
    SELECT chj.chat_id FROM chat_handle_join chj JOIN handle member ON member.ROWID = chj.handle_id
    WHERE ${isSameHandleSql('member.id', target.handle)}
      AND (SELECT COUNT(DISTINCT handle_id) FROM chat_handle_join WHERE chat_id = chj.chat_id) = 1)`;
}

/** The last messages of a chat, or of the one-to-one chats with a person, oldest first. */
export async function readChatMessages(
  target: IMessageTarget,
  query: ChatDbQuery = queryChatDb,
): Promise<{ messages: ChatMessage[]; reason: ChatReadReason }> {
  const condition = conversationCondition(target);
  if (!condition) return { messages: [], reason: 'no_match' };
  const found = await fetchNewest(query, condition, FETCH_LIMIT);
  if (!found.ok) return { messages: [], reason: found.reason };
  // The order of steps matters. Repeated photos go first, so that they take none of the ten
  // places, and the list is reversed only after the cut, which would otherwise keep the oldest.
  // The filter compares with the unfiltered rows, so a third photo is still dropped after the
  // second one was.
  const messages = found.rows
    .filter((message, index, rows) => !isOneMorePhoto(message, rows[index - 1]))
    .slice(0, MAX_CONTEXT_MESSAGES)
    .reverse()
    .map(({ fromSelf, handle, body, timestamp }) => ({
      fromSelf,
      handle,
      body: truncate(body, MAX_CONTEXT_BODY_LENGTH),
      timestamp,
    }));
  return { messages, reason: messages.length > 0 ? 'resolved' : 'no_match' };
}

/** Newest first. SQL cannot see into an archived body, so only the latest rows are searched, in memory. */
export async function searchChatMessages(
  term: string,
  { hoursBack = 0, limit }: { hoursBack?: number; limit: number },
  query: ChatDbQuery = queryChatDb,
): Promise<{ matches: ChatSearchMatch[]; reason: ChatReadReason }> {
  const wanted = term.trim();
  if (!wanted) return { matches: [], reason: 'no_match' };
  // Brings the time limit into the unit of m.date. For 24 hours that is (now - 86,400 -
  // 978,307,200) * 1,000,000,000, with now in Unix seconds.
  const cutOff = `(strftime('%s', 'now') - ${Math.floor(hoursBack)} * 3600 - ${APPLE_EPOCH_OFFSET_SEC}) * ${NANOSECONDS}`;
  // The condition 1 is true for each row, so without hoursBack only the row limit bounds the
  // search.
  const found = await fetchNewest(query, hoursBack > 0 ? `m.date > ${cutOff}` : '1', SEARCH_FETCH_LIMIT);
  if (!found.ok) return { matches: [], reason: found.reason };
  const pattern = namePattern(wanted);
  // The cut follows the match, so the newest matches are the ones that stay.
  const matches = found.rows
    .filter(({ body }) => pattern.test(body))
    .slice(0, limit)
    .map(({ timestamp, chatName, fromSelf, handle, body }) => ({
      timestamp,
      chatName,
      sender: fromSelf ? 'You' : (handle ?? 'unknown'),
      body,
    }));
  return { matches, reason: matches.length > 0 ? 'resolved' : 'no_match' };
}
