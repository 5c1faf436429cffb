import { setImmediate as nextTask } from 'node:timers/promises';
import type { AwaitedReplyOutcome } from '@ostral/action-cards-core/awaited-reply';
import { type ActionCardEvent, actionCardEvent, type CreatedPayload } from '@ostral/action-cards-core/events';
import { errorAfterChange, type SendError } from '@ostral/action-cards-core/send-error';
import type { ActionCardStatus } from '@ostral/action-cards-core/status';
import type { BackendContext } from '../family';
import { ApiError, notFound } from '../http/api-error';

export type CardStorage = Pick<BackendContext, 'db' | 'vault'>;

interface CardAnchor {
  id: string;
  workspaceId: string;
  sessionId: string | null;
  kind: string;
}

/** The fold of a card's log. */
export interface StoredCard extends CardAnchor {
  status: ActionCardStatus;
  params: unknown;
  context: unknown;
  accountSlug: string | null;
  sendError: SendError | null;
  awaitWindowHours?: number;
  /** Until the wait is over. */
  awaitedReply?: AwaitedReplyOutcome;
  createdAt: string;
  changedAt?: string;
  sentAt?: string;
  latestEventCreatedAt: string;
}

interface EventRow {
  type: string;
  payload: string;
  sealed: Uint8Array | null;
  createdAt: string;
}

const ANCHORS = `SELECT id, workspace_id AS workspaceId, session_id AS sessionId, kind, status, created_at AS createdAt
                 FROM action_cards`;

const CARDS_AT_ONCE = 50;

type AnchorRow = CardAnchor & Pick<StoredCard, 'status' | 'createdAt'>;

/** What the user wrote and was sent is encrypted; the rest of an event stays readable. */
export function appendEvent({ db, vault }: CardStorage, cardId: string, event: ActionCardEvent): void {
  const { params, context, ...plain }: Record<string, unknown> = event.payload;
  const hasContent = params !== undefined || context !== undefined;
  db.transaction(() => {
    db.run(
      'INSERT INTO action_card_events (card_id, type, payload, sealed, created_at) VALUES (?, ?, ?, ?, ?)',
      cardId,
      event.type,
      JSON.stringify(plain),
      hasContent ? vault.seal(JSON.stringify({ params, context })) : null,
      new Date().toISOString(),
    );
    // Kept on the anchor too, so that a list folds only the cards that it answers.
    if (event.type === 'status_changed')
      db.run('UPDATE action_cards SET status = ? WHERE id = ?', event.payload.status, cardId);
  });
}

function applyEvent(card: StoredCard, { type, payload }: ActionCardEvent, createdAt: string): void {
  if ('params' in payload) {
    card.params = payload.params;
    card.changedAt = createdAt;
  }
  if ('accountSlug' in payload && payload.accountSlug) card.accountSlug = payload.accountSlug;
  if (type === 'created') card.awaitWindowHours = payload.awaitWindowHours;
  if (type === 'context_attached') card.context = payload.context;
  if (type.startsWith('awaited_reply_'))
    card.awaitedReply = type === 'awaited_reply_armed' ? payload.outcome : undefined;
  if (type === 'params_edited') card.sendError = errorAfterChange(card.sendError, payload.params);
  if (type !== 'status_changed') return;
  // Only another send settles it: a message that may have gone out still may have once it is dismissed.
  const kept = payload.status === 'executing' ? null : card.sendError;
  card.sendError = kept ?? payload.sendError ?? null;
  if (payload.status === 'executed') card.sentAt = createdAt;
}

function fold({ db, vault }: CardStorage, anchor: AnchorRow): StoredCard {
  const card: StoredCard = {
    ...anchor,
    params: null,
    context: null,
    accountSlug: null,
    sendError: null,
    latestEventCreatedAt: anchor.createdAt,
  };
  const rows = db.all<EventRow>(
    'SELECT type, payload, sealed, created_at AS createdAt FROM action_card_events WHERE card_id = ? ORDER BY seq',
    anchor.id,
  );
  for (const { type, payload, sealed, createdAt } of rows) {
    const content = JSON.parse((sealed && vault.unseal(sealed)) ?? '{}');
    // An event sealed with a lost key is passed over, which leaves a card that can still be dismissed.
    const event = actionCardEvent.safeParse({ type, payload: { ...JSON.parse(payload), ...content } });
    if (event.success) applyEvent(card, event.data, createdAt);
    card.latestEventCreatedAt = createdAt;
  }
  return card;
}

export function requireCard(storage: CardStorage, workspaceId: string, id: string): StoredCard {
  const anchor = storage.db.get<AnchorRow>(`${ANCHORS} WHERE id = ? AND workspace_id = ?`, id, workspaceId);
  if (!anchor) throw notFound('The action card');
  return fold(storage, anchor);
}

/** Oldest first. Other requests are served meanwhile, as a thousand can take a second. */
export async function listCards(
  storage: CardStorage,
  workspaceId: string,
  statuses: readonly ActionCardStatus[],
): Promise<StoredCard[]> {
  const { db } = storage;
  const wanted = 'workspace_id = ? AND status IN (SELECT value FROM json_each(?))';
  const values = [workspaceId, JSON.stringify(statuses)];
  const ids = db.all<{ id: string }>(`SELECT id FROM action_cards WHERE ${wanted} ORDER BY rowid`, ...values);
  const cards: StoredCard[] = [];
  for (const [index, { id }] of ids.entries()) {
    if (index % CARDS_AT_ONCE === CARDS_AT_ONCE - 1) await nextTask();
    // It may have been sent or deleted since.
    const anchor = db.get<AnchorRow>(`${ANCHORS} WHERE id = ? AND ${wanted}`, id, ...values);
    if (anchor) cards.push(fold(storage, anchor));
  }
  return cards;
}

/** A repeat with the same id changes nothing, so a create whose answer was lost can be retried. */
export function createCard(
  storage: CardStorage,
  anchor: CardAnchor & { traceId?: string },
  payload: CreatedPayload,
): void {
  const { db } = storage;
  const { id, workspaceId, sessionId, kind, traceId = null } = anchor;
  const existing = db.get<AnchorRow>(`${ANCHORS} WHERE id = ?`, id);
  if (existing?.workspaceId === workspaceId) return;
  if (existing) throw new ApiError(409, 'conflict', 'Another workspace has a card with this id.');
  db.transaction(() => {
    db.run(
      `INSERT INTO action_cards (id, workspace_id, session_id, kind, trace_id, status, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      id,
      workspaceId,
      sessionId,
      kind,
      traceId,
      payload.status,
      new Date().toISOString(),
    );
    appendEvent(storage, id, { type: 'created', payload });
  });
}
