/*
 * Talks to the backend's card API over HTTP and turns its answers into `Result` values. Calls go
 * through `request`, which checks the body against a schema. Those that answer with a card also
 * pass through `write`, which revives the card and hands it to `onChanged` before the caller gets
 * it. Repeating a failed write is left to the caller, who wraps the call in `sendWithRetry`.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { type AwaitedReplyOutcome, awaitedReplyOutcome } from '@ostral/action-cards-core/awaited-reply';
import type {
  CreatedPayload,
  EditCompanion,
  ParamsEditedPayload,
  StatusChangedPayload,
} from '@ostral/action-cards-core/events';
import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { IntegrationRegistry } from '@ostral/action-cards-core/registry';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { type ActionCardStatus, OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { sleep } from '@ostral/core/async/delay';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { z } from 'zod';
import { buildUrl, jsonRequest } from '../../backend/api-client';
import { reviveCard, wireCard } from './revive-card';
import { warn } from './service-log';

const BASE = '/api/v1/action-cards';
/**
 * The wait before each attempt. There are at most three, with 800 ms of waiting in all besides the
 * requests themselves.
 */
const RETRY_WAITS_MS = [0, 200, 600];

const refusal = z.object({ ok: z.literal(false) });
const listAnswer = z.object({ cards: z.array(wireCard) });
/**
 * An `awaitedReply` of an unexpected shape is dropped. Otherwise it would make a write that has
 * landed look like a failed one.
 */
const writeAnswer = z.object({
  current: wireCard,
  awaitedReply: awaitedReplyOutcome.optional().catch(undefined),
});
const cancelAnswer = z.object({ canceled: z.boolean() });

export type CardRef = Pick<ActionCard, 'id' | 'workspaceId'>;

/** `status` is absent when no usable answer came. */
type Answer<Data> = Result<Data, { status?: number }>;

export type Written = Answer<{ current: ActionCard; awaitedReply?: AwaitedReplyOutcome }>;

/** Tries a write again after a server failure or a lost answer. A refusal is final. */
export async function sendWithRetry(send: () => Promise<Written>): Promise<Written> {
  let written: Written = err({});
  for (const waitMs of RETRY_WAITS_MS) {
    if (waitMs > 0) await sleep(waitMs);
    written = await send();
    // No status counts as 500. So a 503 or a broken connection is tried again, while a 409 ends
    // the loop, as does a refusal that came with status 200.
    if (written.ok || (written.error.status ?? 500) < 500) break;
  }
  return written;
}

function cardPath({ id }: CardRef, operation: string): string {
  return `${BASE}/${ActionCardId.uuid(id)}/${operation}`;
}

function post({ workspaceId }: CardRef, body: object): RequestInit {
  return jsonRequest('POST', { workspaceId: WorkspaceId.uuid(workspaceId), ...body });
}

/** The backend's card store. No call throws, each is made once, and every write that lands is announced. */
export class CardBackend {
  constructor(
    private readonly backendFetch: BackendFetch,
    private readonly integrations: IntegrationRegistry,
    private readonly onChanged: (card?: ActionCard) => void,
  ) {}

  /** An empty list of statuses asks for all. */
  async list(
    workspaceId: WorkspaceId,
    statuses: readonly ActionCardStatus[],
  ): Promise<Result<ActionCard[], 'backend_failed'>> {
    // Several statuses go as one value, joined by commas. None leaves the parameter undefined.
    const query = { workspaceId: WorkspaceId.uuid(workspaceId), statuses: statuses.join(',') || undefined };
    const answer = await this.request(listAnswer, buildUrl(BASE, {}, query));
    if (answer.ok) return ok(answer.value.cards.map((card) => reviveCard(card, this.integrations)));
    warn('list fetch failed', answer.error);
    return err('backend_failed');
  }

  /** The backend has no read of a single card. One that is sent or dismissed is never found. */
  async findOpen({
    id,
    workspaceId,
  }: CardRef): Promise<Result<ActionCard, 'backend_failed' | 'card_not_found'>> {
    // Each lookup fetches all open cards of the workspace. `card_not_found` is answered only when
    // that list arrived, so callers can tell a closed card from a failed read.
    const cards = await this.list(workspaceId, OPEN_STATUSES);
    if (!cards.ok) return cards;
    const card = cards.value.find((candidate) => candidate.id === id);
    return card ? ok(card) : err('card_not_found');
  }

  create(
    card: CardRef,
    anchor: { sessionId: string | null; kind: string; traceId?: string },
    payload: CreatedPayload,
  ): Promise<Written> {
    // The id is chosen by the caller, so the card can be referred to before the backend has
    // answered.
    return this.write(BASE, post(card, { id: ActionCardId.uuid(card.id), ...anchor, payload }));
  }

  /** A hosted backend may not offer it. */
  async deleteOfSession(workspaceId: WorkspaceId, sessionId: string): Promise<Answer<unknown>> {
    const query = { workspaceId: WorkspaceId.uuid(workspaceId), sessionId };
    const answer = await this.request(z.unknown(), buildUrl(BASE, {}, query), { method: 'DELETE' });
    // Announced even after a failure, because the deletion may have landed although its answer was
    // lost. No card is passed, as the call can concern several.
    this.onChanged();
    return answer;
  }

  postStatus(card: CardRef, payload: StatusChangedPayload): Promise<Written> {
    return this.write(cardPath(card, 'status'), post(card, { payload }));
  }

  postEditEvents(card: CardRef, payload: ParamsEditedPayload, companion?: EditCompanion): Promise<Written> {
    // The companion's fields stand beside `payload`, not in it. With them one request can both
    // edit a card and make it pending.
    return this.write(cardPath(card, 'edits'), post(card, { payload, ...companion }));
  }

  postContext(card: CardRef, context: unknown): Promise<Written> {
    return this.write(cardPath(card, 'context'), post(card, { payload: { context } }));
  }

  commitAttachment(card: CardRef, op: 'add' | 'remove', ref: AttachmentRef): Promise<Written> {
    return this.write(cardPath(card, 'attachments/commit'), post(card, { op, ref }));
  }

  /**
   * Does not use `write`, since the answer holds no card. Listeners are told only if something was
   * really canceled.
   */
  async cancelAwait(card: CardRef): Promise<Answer<{ canceled: boolean }>> {
    const answer = await this.request(cancelAnswer, cardPath(card, 'cancel-await'), post(card, {}));
    if (answer.ok && answer.value.canceled) this.onChanged();
    return answer;
  }

  private async write(path: string, init: RequestInit): Promise<Written> {
    const answer = await this.request(writeAnswer, path, init);
    if (!answer.ok) return answer;
    const current = reviveCard(answer.value.current, this.integrations);
    this.onChanged(current);
    return ok({ ...answer.value, current });
  }

  /**
   * An error with a status means that the backend answered and said no. One without means that the
   * request threw, or that the body was not JSON or did not fit the schema. `sendWithRetry` relies
   * on this difference.
   */
  private async request<Data>(
    schema: z.ZodType<Data>,
    path: string,
    init?: RequestInit,
  ): Promise<Answer<Data>> {
    try {
      const response = await this.backendFetch(path, init);
      const text = await response.text();
      if (!response.ok) return err({ status: response.status });
      const body: unknown = JSON.parse(text);
      // A refusal can come with a successful status, so the body is checked for it before `data`
      // is read.
      if (refusal.safeParse(body).success) return err({ status: response.status });
      return ok(z.object({ data: schema }).parse(body).data);
    } catch (error) {
      // A parser's message quotes the body, which holds the user's drafts.
      const message = error instanceof SyntaxError ? 'The answer is not JSON' : toErrorMessage(error);
      warn(`${init?.method ?? 'GET'} attempt threw`, { path, message });
      return err({});
    }
  }
}
