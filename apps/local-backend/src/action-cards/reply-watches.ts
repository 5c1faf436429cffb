/*
 * Follows the wait for a reply from the send of a card to a settled session wake. A watch starts
 * armed and leaves that state once, by a reply, a lapsed window or a cancel; the first two make it
 * a wake. Arming and ending also append an event to the card's log, in step with the row, so the
 * folded card shows whether it still waits. Listing, canceling and resolving all expire lapsed
 * watches first, so a late reply cannot claim a watch whose window is over.
 */
import { randomUUID } from 'node:crypto';
import type { AwaitedReplyOutcome, AwaitedReplyWatcher } from '@ostral/action-cards-core/awaited-reply';
import type { SendResult } from '@ostral/action-cards-core/events';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import { emailPresentation, messagingPresentation } from '@ostral/action-cards-core/presentation';
import { isRecord } from '@ostral/core/json/is-record';
import { appendEvent, type CardStorage, requireCard, type StoredCard } from './card-log';

const DEFAULT_WINDOW_HOURS = 12;
const HOUR_MS = 60 * 60_000;

const TIMEOUT_NOTE =
  '(The awaited-reply window elapsed without a reply being reported. The local backend does not read the account itself, so check the thread before you follow up.)';

const WATCHES = `SELECT watch.id, card.id AS cardId, card.workspace_id AS workspaceId, card.session_id AS sessionId,
                        card.kind AS actionKind, watch.expires_at AS expiresAt, watch.state, watch.sealed_reply AS sealedReply
                 FROM reply_watches AS watch JOIN action_cards AS card ON card.id = watch.card_id`;

interface WatchRow {
  id: string;
  cardId: string;
  workspaceId: string;
  /**
   * Not null here although the column allows it, because `decideWatch` arms no watch for a card
   * without a session.
   */
  sessionId: string;
  actionKind: string;
  expiresAt: string;
  state: 'armed' | 'reply' | 'timeout' | 'canceled';
  /**
   * Null while armed, after a timeout, when the reply was reported without a body, and once the
   * wake is settled.
   */
  sealedReply: Uint8Array | null;
}

/** The wait ends by the clock, so it needs no thread: only a reply that is reported before then has to name one. */
function decideWatch(card: StoredCard): AwaitedReplyOutcome {
  // A kind without a manifest counts as one that takes no replies.
  if (!manifestForKind(card.kind)?.takesReplies) return { status: 'not_applicable' };
  if (!card.sessionId) return { status: 'degraded', reason: 'no_session' };
  // With no window on the card, 12 × 3,600,000 gives 43,200,000 ms, so the deadline falls twelve
  // hours after the send is recorded.
  const windowMs = (card.awaitWindowHours ?? DEFAULT_WINDOW_HOURS) * HOUR_MS;
  return { status: 'armed', deadlineAt: new Date(Date.now() + windowMs).toISOString() };
}

/**
 * Runs inside the transaction of `changeStatus`, so the executed status, the watch and its event
 * are stored together or not at all. `card_id` is unique, so arming a card a second time would
 * throw.
 */
export function armReplyWatch(
  storage: CardStorage,
  card: StoredCard,
  { threadId = '' }: SendResult = {},
): AwaitedReplyOutcome {
  const outcome = decideWatch(card);
  if (outcome.status === 'not_applicable') return outcome;
  if (outcome.status === 'armed') {
    storage.db.run(
      `INSERT INTO reply_watches (id, card_id, thread_id, expires_at, state) VALUES (?, ?, ?, ?, 'armed')`,
      randomUUID(),
      card.id,
      threadId,
      outcome.deadlineAt,
    );
  }
  // A degraded outcome is logged too, though it has no watch row. `changeStatus` answers a
  // repeated status from what this event left on the card.
  appendEvent(storage, card.id, { type: 'awaited_reply_armed', payload: { outcome } });
  return outcome;
}

/** There is no timer: whoever looks at the watches ends the lapsed ones first. */
function expireWatches(storage: CardStorage, now = new Date()): void {
  const { db } = storage;
  db.transaction(() => {
    // One statement both picks and ends the lapsed watches, so each gets a single timeout event.
    // Deadlines and `now` are both UTC text from `toISOString`, whose order as text is their order
    // in time.
    const lapsed = db.all<{ cardId: string }>(
      `UPDATE reply_watches SET state = 'timeout' WHERE state = 'armed' AND expires_at <= ? RETURNING card_id AS cardId`,
      now.toISOString(),
    );
    for (const { cardId } of lapsed)
      appendEvent(storage, cardId, { type: 'awaited_reply_timed_out', payload: {} });
  });
}

/** The card's title, which says to whom it went: mails that went out in a row share their subject. */
function sourceLabel({ kind, params }: StoredCard): string {
  const present = manifestForKind(kind)?.shape === 'email' ? emailPresentation : messagingPresentation;
  // Params that are not an object are shown as empty ones, so the label does not depend on their
  // shape.
  const { platformName, title } = present(kind, isRecord(params) ? params : {}, null);
  return `${platformName} · ${title}`;
}

export function listReplyWatchers(storage: CardStorage, workspaceId: string): AwaitedReplyWatcher[] {
  expireWatches(storage);
  return storage.db
    .all<WatchRow>(
      `${WATCHES} WHERE card.workspace_id = ? AND watch.state = 'armed' ORDER BY watch.expires_at`,
      workspaceId,
    )
    .map(({ id, cardId, sessionId, expiresAt }) => ({
      id,
      cardId,
      sessionId,
      expiresAt,
      sourceLabel: sourceLabel(requireCard(storage, workspaceId, cardId)),
    }));
}

/** False when the card has no watch, or its watch has already ended. */
export function cancelReplyWatch(storage: CardStorage, cardId: string): boolean {
  // A watch past its deadline thus ends as a timeout, and the cancel answers false.
  expireWatches(storage);
  return storage.db.transaction(() => {
    const canceled =
      storage.db.run(
        `UPDATE reply_watches SET state = 'canceled' WHERE card_id = ? AND state = 'armed'`,
        cardId,
      ) > 0;
    if (canceled) appendEvent(storage, cardId, { type: 'awaited_reply_canceled', payload: {} });
    return canceled;
  });
}

interface ReportedReply {
  workspaceId: string;
  threadId: string;
  externalId?: string;
  body?: string;
}

/** Ends the watches on a thread that got a reply, and answers how many there were. */
export function resolveReplyWatches(
  storage: CardStorage,
  { workspaceId, threadId, externalId, body }: ReportedReply,
): number {
  const { db, vault } = storage;
  expireWatches(storage);
  return db.transaction(() => {
    const watches = db.all<WatchRow>(
      `${WATCHES} WHERE card.workspace_id = ? AND watch.thread_id = ? AND watch.state = 'armed'`,
      workspaceId,
      threadId,
    );
    // Several cards may have gone to one thread, and a single reply ends the wait of each.
    for (const { id, cardId } of watches) {
      db.run(
        `UPDATE reply_watches SET state = 'reply', sealed_reply = ? WHERE id = ?`,
        body ? vault.seal(body) : null,
        id,
      );
      // The event records only the external id. The text of the reply is sealed on the watch row,
      // where the wake finds it.
      appendEvent(storage, cardId, {
        type: 'awaited_reply_resolved',
        payload: { resolvedExternalId: externalId },
      });
    }
    return watches.length;
  });
}

/** A watch that ended by a reply or by its window is a wake of its session, until the desktop has settled it. */
export function listDueSessionWakes(storage: CardStorage, now: Date, limit: number) {
  // Uses the caller's `now`, so a later time than the clock's also ends the watches that lapse by
  // then.
  expireWatches(storage, now);
  // The earliest deadlines come first, whichever way the watch ended, and the limit applies across
  // all workspaces.
  return storage.db
    .all<WatchRow>(
      `${WATCHES} WHERE watch.state IN ('reply', 'timeout') AND watch.settled_at IS NULL ORDER BY watch.expires_at LIMIT ?`,
      limit,
    )
    .map(({ state, sealedReply, expiresAt: _, ...wake }) => ({
      ...wake,
      outcome: state,
      body:
        state === 'timeout'
          ? TIMEOUT_NOTE
          : ((sealedReply && storage.vault.unseal(sealedReply)) ?? undefined),
    }));
}

/**
 * A null `failureMessage` means dispatched. A failure settles the wake just the same, so it is not
 * offered again.
 */
export function settleSessionWake(
  { db }: CardStorage,
  workspaceId: string,
  id: string,
  failureMessage: string | null,
): boolean {
  // The reply text is erased here, so the caller must be done with it. Settling again still
  // matches the row and answers true, with the time and message overwritten.
  return (
    db.run(
      `UPDATE reply_watches SET settled_at = ?, failure_message = ?, sealed_reply = NULL
       WHERE id = ? AND state IN ('reply', 'timeout') AND card_id IN (SELECT id FROM action_cards WHERE workspace_id = ?)`,
      new Date().toISOString(),
      failureMessage,
      id,
      workspaceId,
    ) > 0
  );
}
