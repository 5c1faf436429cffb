/*
 * Writes into a chat's transcript what became of an action card, or of the reply awaited after
 * one, and wakes the agent where the event asks for it. Both dispatchers find the session, load
 * its messages and build a row on the ids from cardRow. commitSystemEvent then adds the row, saves
 * it and asks for the wake, in that order. A card event for an unknown session is dropped, while
 * an awaited reply for one throws.
 */
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import { isWakesAgentSubtype } from '@ostral/core/transcript/system-subtypes';
import { rememberEditedFiles } from '../metadata/edited-files';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { appendEntry, newRowIds } from './transcript-rows';

interface CardEvent {
  sessionId: string;
  cardId: string;
  actionKind: string;
}

export interface ActionCardResolutionEvent extends CardEvent {
  resolution: 'executed' | 'dismissed';
  wakesAgent?: boolean;
  title?: string;
  isUnconfirmed?: boolean;
  changedByUser?: string[];
  awaitedReplyNote?: string;
  /**
   * Milliseconds since the epoch, as it is compared with Date.now().
   */
  replyAwaitedUntil?: number;
  callId?: string;
  sentAt?: number;
  content?: { header?: string; message?: string };
}

export interface AwaitedReplyResolutionEvent extends CardEvent {
  outcome: string;
  body?: string;
  wakesAgent?: boolean;
}

function cardRow(session: SessionInstance, { cardId, actionKind }: CardEvent) {
  return { type: 'system', action_card_id: cardId, action_kind: actionKind, ...newRowIds(session) } as const;
}

/** The row is on disk before the wake, whose end rebuilds the entries from there. */
async function commitSystemEvent(
  context: SessionContext,
  session: SessionInstance,
  entry: SystemEntry,
  wakesAgent: boolean,
): Promise<void> {
  await rememberEditedFiles(session);
  appendEntry(context, session, entry);
  context.persistSession(session);
  // persistSession is not awaited, so this flush is what the wake waits for.
  await context.flushSession(session.id);
  // Both must agree: the event wants a wake, and the subtype is one that may cause it.
  if (wakesAgent && isWakesAgentSubtype(entry.subtype)) context.requestAgentWake(session);
}

/** Tells a session what became of an action card that its agent prepared. */
export async function dispatchSystemEvent(
  context: SessionContext,
  event: ActionCardResolutionEvent,
): Promise<void> {
  const session = context.sessions.resolve(event.sessionId);
  if (!session) return;
  // The row is pushed onto the loaded entries, so they have to be there first.
  await context.ensureMessagesLoaded(session);
  const { resolution, isUnconfirmed, title, changedByUser } = event;
  const { awaitedReplyNote, replyAwaitedUntil = Date.now(), callId } = event;
  // The time only moves forward: with 5000 stored, an event with 3000 leaves 5000 and one with
  // 8000 sets 8000. An event without a time counts as now, and a dismissed card leaves the field
  // alone.
  if (resolution === 'executed')
    session.replyAwaitedUntil = Math.max(session.replyAwaitedUntil ?? 0, replyAwaitedUntil);
  const now = new Date().toISOString();
  // A sentAt of 1000 gives 1970-01-01T00:00:01.000Z. Without one, the time of this call stands in.
  const details =
    resolution === 'executed'
      ? {
          resolution,
          executed_at: event.sentAt ? new Date(event.sentAt).toISOString() : now,
          ...(awaitedReplyNote && { awaitedReplyNote }),
          ...(callId && { callId }),
        }
      : { resolution, dismissed_at: now, ...(isUnconfirmed && { isUnconfirmed }) };
  // Optional fields are spread in only when they are set, so an absent or empty title leaves no
  // key in the row. An empty changedByUser list still counts as set.
  await commitSystemEvent(
    context,
    session,
    {
      ...cardRow(session, event),
      subtype: 'action_card_resolution',
      ...details,
      ...event.content,
      ...(title && { title }),
      ...(changedByUser && { changedByUser }),
    },
    event.wakesAgent === true,
  );
}

/** The backend names a card by its bare id, and does not say what it was about. */
function findCardTitle({ entries }: SessionInstance, cardId: string): string | undefined {
  // Stored ids may carry something in front: the bare id "c7" finds a row stored under "mail:c7".
  // The earliest match gives the title; without a match the result is undefined and the new row
  // has no title.
  return entries
    .filter((entry) => isSystemSubtypeEntry(entry, 'action_card_resolution'))
    .find(({ action_card_id }) => action_card_id.endsWith(cardId))?.title;
}

export async function dispatchAwaitedReplyResolution(
  context: SessionContext,
  event: AwaitedReplyResolutionEvent,
): Promise<void> {
  // The application may have ended right after the send.
  await context.services.actionCardService?.tellOfSends();
  const session = context.sessions.resolve(event.sessionId);
  if (!session) throw new Error(`Session ${event.sessionId} not found`);
  // The title is looked up in earlier rows, which can be found only after this.
  await context.ensureMessagesLoaded(session);
  // A reply wakes the agent unless the event says false, whereas a card does so only on an
  // explicit true.
  const { outcome, body, wakesAgent = true } = event;
  const title = findCardTitle(session, event.cardId);
  await commitSystemEvent(
    context,
    session,
    {
      ...cardRow(session, event),
      subtype: 'awaited_reply_resolution',
      outcome,
      ...(title && { title }),
      ...(body && { body }),
    },
    wakesAgent,
  );
}
