/*
 * Reads the Messages database to learn what became of a sent message and who belongs to a chat.
 * For the first, readMaxMessageRowId has to run before the send: its number is the baseline above
 * which readLatestOutgoing looks for the new row. Failed reads come back as values, not as
 * exceptions raised here.
 */
import { textOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { decodeAttributedBody } from '@ostral/shared/imessage/attributed-body';
import { type ChatDbQuery, type ChatReadFailure, queryRows, sqlQuote } from '@ostral/shared/imessage/chat-db';
import { anyServiceVariant, isSameHandleSql } from '@ostral/shared/imessage/targets';
import type { SendableTarget } from './send-script';

/**
 * A matching message with 25 or more newer ones in the same chat is not seen and stays pending.
 */
const OUTGOING_ROW_LIMIT = 25;

function sqlList(texts: string[]): string {
  return [...new Set(texts)].map(sqlQuote).join(', ');
}

/**
 * A chat matches under the id given or under its variant for any service. If both are the same,
 * sqlList keeps one.
 */
function chatScopeSql(chatId: string): string {
  return `c.guid IN (${sqlList([chatId, anyServiceVariant(chatId)])})`;
}

function outgoingQuery(target: SendableTarget, baseline: number): string {
  // Either form must end in a WHERE clause, because the query goes on with AND right after it.
  const scope =
    target.kind === 'chat'
      ? `JOIN chat_message_join cmj ON cmj.message_id = m.ROWID JOIN chat c ON c.ROWID = cmj.chat_id WHERE ${chatScopeSql(target.chatId)}`
      : `JOIN handle h ON h.ROWID = m.handle_id WHERE ${isSameHandleSql('h.id', target.handle)}`;
  return `
    SELECT m.guid AS guid, m.is_sent AS isSent, m.error AS error, m.service AS service,
           m.is_finished AS isFinished, m.text AS text, hex(m.attributedBody) AS bodyHex
    FROM message m ${scope} AND m.ROWID > ${Math.trunc(baseline)} AND m.is_from_me = 1
    ORDER BY m.ROWID DESC LIMIT ${OUTGOING_ROW_LIMIT}`;
}

/**
 * An empty table gives 0, which is a valid baseline. Callers must therefore test for a number and
 * not for a truthy value.
 */
export async function readMaxMessageRowId(query: ChatDbQuery): Promise<number | ChatReadFailure> {
  const read = await queryRows(query, 'SELECT IFNULL(MAX(ROWID), 0) AS rowid FROM message');
  if (!read.ok) return read.reason;
  const rowId = read.rows[0]?.rowid;
  return typeof rowId === 'number' ? rowId : 'malformed';
}

/**
 * Pending means that a later read may tell more, while unreadable means that the database cannot
 * be read here at all.
 */
type OutgoingConfirmation =
  | { status: 'sent'; guid: string }
  | { status: 'failed'; errorCode: number; service?: string }
  | { status: 'pending' }
  | { status: 'unreadable' };

/** What became of the newest message with exactly this text that was written after the baseline. */
export async function readLatestOutgoing(
  target: SendableTarget,
  baseline: number,
  body: string,
  query: ChatDbQuery,
): Promise<OutgoingConfirmation> {
  const read = await queryRows(query, outgoingQuery(target, baseline));
  // A busy database may answer the next time.
  if (!read.ok)
    return {
      status: read.reason === 'access_denied' || read.reason === 'unsupported_os' ? 'unreadable' : 'pending',
    };

  // Rows come newest first, so find stops at the latest match. The encoded body is decoded only
  // where the text column is null.
  const row = read.rows.find(({ text, bodyHex }) => (text ?? decodeAttributedBody(textOf(bodyHex))) === body);
  // An error code decides before the finished and sent flags do. Without a matching row both
  // checks fail and the result is pending.
  if (typeof row?.error === 'number' && row.error !== 0)
    return { status: 'failed', errorCode: row.error, service: trimmedText(row.service) };
  return row?.isFinished === 1 && row.isSent === 1
    ? { status: 'sent', guid: textOf(row.guid).trim() }
    : { status: 'pending' };
}

export async function readChatParticipants(
  chatId: string,
  query: ChatDbQuery,
): Promise<{ handles: string[]; displayName?: string; reason: 'resolved' | ChatReadFailure }> {
  const read = await queryRows(
    query,
    `SELECT c.display_name AS displayName, h.id AS handle
     FROM chat c JOIN chat_handle_join chj ON chj.chat_id = c.ROWID JOIN handle h ON h.ROWID = chj.handle_id
     WHERE ${chatScopeSql(chatId)}`,
  );
  if (!read.ok) return { handles: [], reason: read.reason };
  // The join gives one row for each member, with the chat's name repeated, so handles are made
  // unique and the first name that is not blank is taken.
  const handles = [...new Set(read.rows.flatMap(({ handle }) => trimmedText(handle) ?? []))];
  const displayName = read.rows.map((row) => trimmedText(row.displayName)).find(Boolean);
  return handles.length > 0 ? { handles, displayName, reason: 'resolved' } : { handles, reason: 'no_match' };
}
