/*
 * Declares the tables and HTTP routes of action cards, and leaves the rules on what a card may do
 * to the modules that it calls. A card is an anchor row plus ordered events, and its state is
 * rebuilt from them whenever it is read. Changes to one card go through `cardRoute`, which parses
 * the body, loads the card in its workspace, applies the change and answers with the card read
 * afresh. A file takes three calls: one reserves a slot, a public PUT fills it, and a commit puts
 * it on the card.
 */
import {
  contextAttachedPayload,
  createdPayload,
  editCompanion,
  paramsEditedPayload,
  statusChangedPayload,
} from '@ostral/action-cards-core/events';
import { attachmentRef, attachmentUploadInput } from '@ostral/action-cards-core/params/attachments';
import { ACTION_CARD_STATUS_VALUES, OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { z } from 'zod';
import type { Family } from '../family';
import { answerData, readJson } from '../http/json';
import { requireWorkspace } from '../workspaces/workspace-store';
import { commitAttachment, createUploadSlot, discardAttachments, receiveUpload } from './attachments';
import { changeStatus, editParams } from './card-changes';
import { appendEvent, createCard, listCards, requireCard, type StoredCard } from './card-log';
import { registerReplyRoutes } from './reply-routes';
import { cancelReplyWatch } from './reply-watches';

const BASE = '/api/v1/action-cards';
/**
 * Serves both to register the PUT and to build the `uploadUrl` that clients get, so the two cannot
 * drift apart.
 */
const UPLOADS = '/uploads/action-cards';

const inWorkspace = z.object({ workspaceId: z.string() });
const statusList = z.array(z.enum(ACTION_CARD_STATUS_VALUES));
/**
 * The client chooses the id, which is what lets it retry a create without making a second card.
 */
const createBody = inWorkspace.extend({
  id: z.guid(),
  sessionId: z.string().nullable().default(null),
  kind: z.string().min(1),
  traceId: z.string().optional(),
  payload: createdPayload,
});

/** Outgoing actions, each an anchor with an append-only log. Nothing is sent from here: the app does that. */
export const actionCardsFamily: Family = {
  name: 'action-cards',
  migrations: [
    `CREATE TABLE action_cards (
       id TEXT PRIMARY KEY,
       workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
       session_id TEXT,
       kind TEXT NOT NULL,
       trace_id TEXT,
       status TEXT NOT NULL,
       created_at TEXT NOT NULL
     );
     CREATE INDEX action_cards_by_status ON action_cards (workspace_id, status);
     CREATE TABLE action_card_events (
       seq INTEGER PRIMARY KEY,
       card_id TEXT NOT NULL REFERENCES action_cards(id) ON DELETE CASCADE,
       type TEXT NOT NULL,
       payload TEXT NOT NULL,
       sealed BLOB,
       created_at TEXT NOT NULL
     );
     CREATE INDEX action_card_events_by_card ON action_card_events (card_id);
     CREATE TABLE action_card_attachments (
       id TEXT PRIMARY KEY,
       card_id TEXT NOT NULL REFERENCES action_cards(id) ON DELETE CASCADE,
       size_bytes INTEGER NOT NULL,
       upload_token TEXT UNIQUE,
       upload_expires_at INTEGER NOT NULL,
       sealed BLOB
     );
     CREATE TABLE reply_watches (
       id TEXT PRIMARY KEY,
       card_id TEXT NOT NULL UNIQUE REFERENCES action_cards(id) ON DELETE CASCADE,
       thread_id TEXT NOT NULL,
       expires_at TEXT NOT NULL,
       state TEXT NOT NULL,
       sealed_reply BLOB,
       settled_at TEXT,
       failure_message TEXT
     );`,
    // An app has one account by now, where "gmail-2" was a second one of the same mailbox.
    `UPDATE action_card_events
     SET payload = json_set(payload, '$.accountSlug', rtrim(rtrim(payload ->> '$.accountSlug', '0123456789'), '-'))
     WHERE payload ->> '$.accountSlug' GLOB '*-[0-9]*';`,
  ],

  publicRoutes(app, context) {
    // The address itself is the proof, as with a pre-signed storage URL.
    app.put(`${UPLOADS}/:token`, async (c) => {
      // The token is spent as the slot is looked up, before the length is checked, so an upload of
      // the wrong length needs a new slot.
      await receiveUpload(context, c.req.param('token'), c.req.raw);
      return answerData(c, {});
    });
  },

  routes(app, context) {
    const { db } = context;

    /** `change` is synchronous, so no other request comes between the card that it sees and what it writes. */
    function cardRoute<Body extends { workspaceId: string }>(
      path: string,
      schema: z.ZodType<Body>,
      change: (card: StoredCard, body: Body) => object | undefined,
    ): void {
      app.post(`${BASE}/:id/${path}`, async (c) => {
        // The only wait comes before the card is loaded. An await between the load and the write
        // would let `change` decide on a stale card.
        const body = await readJson(c, schema);
        const read = () =>
          requireCard(context, requireWorkspace(db, body.workspaceId).id, c.req.param('id') ?? '');
        // Properties are evaluated in order, so `current` is read after the change and includes
        // its events. A `change` that returns undefined adds nothing to the answer.
        return answerData(c, { ...change(read(), body), current: read() });
      });
    }

    registerReplyRoutes(app, context);

    app.get(BASE, async (c) => {
      const { workspaceId = '', statuses } = c.req.query();
      // "pending,failed" lists the cards in those two statuses. Without `statuses` the list covers
      // every status, and one unknown name fails the whole request.
      const wanted = statuses ? statusList.parse(statuses.split(',')) : ACTION_CARD_STATUS_VALUES;
      return answerData(c, { cards: await listCards(context, requireWorkspace(db, workspaceId).id, wanted) });
    });

    app.post(BASE, async (c) => {
      const { payload, ...anchor } = await readJson(c, createBody);
      const workspaceId = requireWorkspace(db, anchor.workspaceId).id;
      createCard(context, { ...anchor, workspaceId }, payload);
      // After a retry this is the stored card with any edits made since, not the payload that was
      // just sent.
      return answerData(c, { current: requireCard(context, workspaceId, anchor.id) });
    });

    app.delete(BASE, (c) => {
      const { workspaceId = '', sessionId = '' } = c.req.query();
      // Cards without a session hold NULL, which `=` does not match, so this leaves them alone.
      // Events, attachments and watches are declared to cascade with their card.
      db.run(
        'DELETE FROM action_cards WHERE workspace_id = ? AND session_id = ?',
        requireWorkspace(db, workspaceId).id,
        sessionId,
      );
      return answerData(c, {});
    });

    cardRoute('status', inWorkspace.extend({ payload: statusChangedPayload }), (card, { payload }) => {
      const awaitedReply = changeStatus(context, card, payload);
      // A refused change throws in the line above, so the card keeps its files.
      if (!OPEN_STATUSES.includes(payload.status)) discardAttachments(db, card.id);
      return { awaitedReply };
    });
    cardRoute(
      'edits',
      inWorkspace.extend({ payload: paramsEditedPayload, ...editCompanion.shape }),
      (card, body) => {
        // The body doubles as the companion: `awaitingAuth` or `becomingPending` stands beside
        // `payload`, and the edit and the status move are written in one transaction.
        editParams(context, card, body.payload, body);
      },
    );
    cardRoute('context', inWorkspace.extend({ payload: contextAttachedPayload }), (card, { payload }) => {
      // Earlier contexts stay in the log, but the fold keeps only the last one.
      appendEvent(context, card.id, { type: 'context_attached', payload });
    });
    cardRoute('cancel-await', inWorkspace, (card) => ({ canceled: cancelReplyWatch(context, card.id) }));
    cardRoute(
      'attachments',
      inWorkspace.extend(attachmentUploadInput.shape),
      (card, { filename, mimeType, sizeBytes }) => {
        // The token leaves only as part of the URL. The card does not list the file until it is
        // committed.
        const { uploadToken, ...slot } = createUploadSlot(db, card, { filename, mimeType, sizeBytes });
        return { slot: { ...slot, uploadUrl: `${context.url}${UPLOADS}/${uploadToken}` } };
      },
    );
    cardRoute(
      'attachments/commit',
      inWorkspace.extend({ op: z.enum(['add', 'remove']), ref: attachmentRef }),
      (card, { op, ref }) => {
        // An add needs a finished upload with the same id, card and size. A remove only shortens
        // the card's list, and the stored row stays until the card's attachments are discarded.
        commitAttachment(context, card, op, ref);
      },
    );
  },
};
