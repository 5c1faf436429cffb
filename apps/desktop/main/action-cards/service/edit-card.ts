import { isDeepStrictEqual } from 'node:util';
import type { AccountSlug, ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { type ActionCardEditError, validationFailed } from '@ostral/action-cards-core/card-errors';
import type { EditCompanion } from '@ostral/action-cards-core/events';
import {
  type ActionCardIntegration,
  agentFacingSchema,
  type EditOutcome,
  type ParamChange,
} from '@ostral/action-cards-core/integration';
import { applyRevision, applyRouting, applyUserEdit } from '@ostral/action-cards-core/params/param-changes';
import { recipientAddresses } from '@ostral/action-cards-core/recipients';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { isEditable } from '@ostral/action-cards-core/status';
import { isRecord } from '@ostral/core/json/is-record';
import { textOf } from '@ostral/core/json/loose-values';
import { z } from 'zod';
import { type CardRef, sendWithRetry } from './card-backend';
import { isAsApproved } from './execute-card';
import { isSameConversation, startFollowUps } from './follow-ups';
import type { ServiceContext } from './service-context';
import { warn } from './service-log';
import { draftedText } from './visible-text';

export type EditedCard = Result<ActionCard, ActionCardEditError>;

export interface AgentRevision {
  /** Only the fields that change. */
  params?: CardParams;
  accountSlug?: AccountSlug;
  /** The mark of what the user has changed, once the agent was told of it. */
  seen?: string;
}

/** The page shows an absent field as an empty one. */
function isSameText(one: unknown, other: unknown): boolean {
  return isDeepStrictEqual(one || undefined, other || undefined);
}

/** Whom the card reaches, whatever their names. A mail's destination also holds its subject. */
function audienceOf({ destination, cc, bcc }: CardParams): unknown[] {
  const { subject: _, to, ...place } = isRecord(destination) ? destination : {};
  return [place, ...[to, cc, bcc].map((people) => recipientAddresses(textOf(people)))];
}

function takeUserEdit(context: ServiceContext, card: ActionCard, draft: CardParams): CardParams {
  const params = applyUserEdit(card.kind, card.params, draft);
  const changed = Object.keys(params).filter((key) => !isSameText(params[key], card.params[key]));
  context.userChanges.add(card.id, changed);
  return params;
}

/** One edit in the making. Its steps run in memory and are written together, or not at all. */
class CardEdit {
  private outcome: EditOutcome;
  private wasParked: boolean;

  constructor(
    private readonly context: ServiceContext,
    readonly card: ActionCard,
    readonly integration: ActionCardIntegration,
  ) {
    this.outcome = { params: card.params };
    this.wasParked = card.status === 'awaiting_auth';
  }

  /** Takes over what the user has typed. `draft` is all that the page shows. */
  type(draft: CardParams): void {
    this.outcome.params = takeUserEdit(this.context, this.card, draft);
  }

  /** A field that is given as it stands is no change: to look it up anew would bring back whom somebody took off the card. */
  isSet(field: string, value: unknown): boolean {
    const { params, accountSlug } = this.outcome;
    return isSameText(
      value,
      field === 'accountSlug' ? (accountSlug ?? this.card.accountSlug) : params[field],
    );
  }

  /** Answers nothing when the step succeeded. */
  async route(change: ParamChange): Promise<ActionCardEditError | undefined> {
    const { card, outcome: before } = this;
    const step = await this.integration.onEdit?.(change, before.params, {
      ...this.context.buildCreateContext(card.workspaceId),
      actionCardId: card.id,
      accountSlug: before.accountSlug ?? card.accountSlug,
    });
    if (!step) return { kind: 'edit_unsupported' };
    if (!step.ok) return step.error;
    const {
      status,
      accountSlug = before.accountSlug,
      resolutionReason = before.resolutionReason,
    } = step.value;
    this.outcome = {
      deferredParams: before.deferredParams,
      ...step.value,
      params: applyRouting(before.params, step.value.params),
      accountSlug,
      resolutionReason: status ? undefined : resolutionReason,
    };
    this.wasParked ||= status === 'awaiting_auth';
    return undefined;
  }

  /** The agent answers only for what it changes: the user can have emptied a field to fill it in anew. */
  revise(changes: CardParams): ActionCardEditError | undefined {
    const { shape } = agentFacingSchema(this.integration);
    const optional = Object.keys(shape).filter((key) => shape[key] instanceof z.ZodOptional);
    const params = applyRevision(this.outcome.params, changes, optional);
    const { data = params, error } = this.integration.paramsSchema.safeParse(params);
    const own = error?.issues.filter(({ path: [field] }) => field === undefined || field in changes);
    if (own?.length) return validationFailed(z.prettifyError({ issues: own })).error;
    this.outcome.params = data;
    return undefined;
  }

  /** Whether the steps so far leave the card with another account, or another value of the param. */
  changes(field: string): boolean {
    const { card, outcome } = this;
    return field === 'accountSlug'
      ? (outcome.accountSlug ?? card.accountSlug) !== card.accountSlug
      : !isSameText(outcome.params[field], card.params[field]);
  }

  async write(caller: string): Promise<EditedCard> {
    const { params, accountSlug, resolutionReason } = this.outcome;
    // Refused, the edit would still have taken away the conversation of a card that is on its way.
    if (!isEditable(this.card.status)) return err({ kind: 'backend_failed' });
    const companion = await this.statusMove();
    if (!(await this.dropOldConversation())) return err({ kind: 'backend_failed' });
    const written = await sendWithRetry(() =>
      this.context.backend.postEditEvents(this.card, { params, accountSlug, resolutionReason }, companion),
    );
    if (!written.ok) {
      warn(`${caller} edits POST failed`, { id: this.card.id });
      return err({ kind: 'backend_failed' });
    }
    startFollowUps(this.context, written.value.current, this.outcome);
    return ok(written.value.current);
  }

  /** The old conversation goes before a new destination comes, so that the card never shows the two together. */
  private async dropOldConversation(): Promise<boolean> {
    const { card } = this;
    if (!card.context || isSameConversation(card.params, this.outcome.params)) return true;
    return (await sendWithRetry(() => this.context.backend.postContext(card, []))).ok;
  }

  private async statusMove(): Promise<EditCompanion | undefined> {
    const { status, accountSlug, resolutionReason } = this.outcome;
    if (!accountSlug) return undefined;
    if (status === 'awaiting_auth') return { awaitingAuth: { accountSlug } };
    if (!this.wasParked) return undefined;
    // A step that only keeps the account, such as a new destination, does not say whether it is connected.
    const account = await this.context.buildCreateContext(this.card.workspaceId).accounts.get(accountSlug);
    if (!account?.isConnected) return { awaitingAuth: { accountSlug } };
    return this.card.status === 'awaiting_auth'
      ? { becomingPending: { accountSlug, resolutionReason } }
      : undefined;
  }
}

function withEdit(
  context: ServiceContext,
  ref: CardRef,
  apply: (edit: CardEdit) => Promise<EditedCard>,
): Promise<EditedCard> {
  return context.paramsWrites.run(ref.id, async (): Promise<EditedCard> => {
    const found = await context.backend.findOpen(ref);
    if (!found.ok) return err({ kind: found.error });
    const integration = context.integrations.get(found.value.kind);
    return integration
      ? apply(new CardEdit(context, found.value, integration))
      : err({ kind: 'unknown_kind' });
  });
}

/** One routing change made on the card. */
export function editCard(context: ServiceContext, ref: CardRef, change: ParamChange): Promise<EditedCard> {
  return withEdit(context, ref, async (edit) => {
    const error = await edit.route(change);
    if (error) return err(error);
    const written = await edit.write('editCard');
    if (written.ok) context.userChanges.add(ref.id, [change.field]);
    return written;
  });
}

/**
 * Keeps the user's unsent text beyond the page, also over a revision that they have not seen yet: the agent is told what the
 * card says. The rest of the card stays as it is stored.
 */
export function saveTyped(context: ServiceContext, ref: CardRef, typed: CardParams): Promise<EditedCard> {
  return withEdit(context, ref, (edit) => {
    edit.type({ ...edit.card.params, ...typed });
    return edit.write('saveTyped');
  });
}

/** The agent's revision. */
export function updateParams(
  context: ServiceContext,
  ref: CardRef,
  { params: revised = {}, accountSlug, seen }: AgentRevision,
): Promise<EditedCard> {
  const params = draftedText(revised);
  return withEdit(context, ref, async (edit) => {
    const { kind, routingFields = [] } = edit.integration;
    const { shape } = agentFacingSchema(edit.integration);
    const refused = Object.keys(params).filter((field) => !Object.hasOwn(shape, field));
    if (refused.length > 0) return err({ kind: 'fields_not_settable', cardKind: kind, fields: refused });
    const changes = Object.entries(params);
    if (changes.length === 0 && !accountSlug) return ok(edit.card);

    const routing = changes.filter(([field]) => routingFields.includes(field));
    // A thread is one of the conversation's, so that has to be settled first.
    routing.sort(([one], [other]) => Number(one === 'threadTs') - Number(other === 'threadTs'));
    if (accountSlug) routing.unshift(['accountSlug', accountSlug]);
    for (const [field, value] of routing) {
      const error = edit.isSet(field, value) ? undefined : await edit.route({ field, value });
      if (error) return err(error);
    }
    const plain = changes.filter(([field]) => !routingFields.includes(field));
    const error = plain.length > 0 ? edit.revise(Object.fromEntries(plain)) : undefined;
    if (error) return err(error);

    const { userChanges } = context;
    const overwritten = userChanges.fieldsOf(ref.id).filter((field) => edit.changes(field));
    const unread = userChanges.tellFirst(edit.card, seen, overwritten);
    if (unread) return err(unread);
    const written = await edit.write('updateParams');
    if (!written.ok) return written;
    userChanges.remove(ref.id, overwritten);
    if (!isDeepStrictEqual(audienceOf(edit.card.params), audienceOf(written.value.params)))
      userChanges.readdressFiles(ref.id);
    return written;
  });
}

/**
 * The agent's own dismissal. To tell its session would read as the user's refusal, perhaps of the card that came after.
 */
export function withdrawCard(
  { backend, paramsWrites, userChanges }: ServiceContext,
  ref: CardRef,
  seen: string | undefined,
): Promise<EditedCard> {
  return paramsWrites.run(ref.id, async (): Promise<EditedCard> => {
    const found = await backend.findOpen(ref);
    if (!found.ok) return err({ kind: found.error });
    const unread = userChanges.tellFirst(found.value, seen, userChanges.fieldsOf(ref.id));
    if (unread) return err(unread);
    const written = await backend.postStatus(ref, { status: 'dismissed' });
    if (!written.ok) return err({ kind: 'backend_failed' });
    userChanges.forget(ref.id);
    return ok(written.value.current);
  });
}

/**
 * Saves what the user has typed, and answers the card as they approved it. `shown` is all that the page showed. Where
 * somebody else has changed more than the user's own fields since, nothing is saved, and the send will refuse.
 */
export function saveApproval(
  context: ServiceContext,
  ref: CardRef,
  shown: Pick<ActionCard, 'params'> & Partial<Pick<ActionCard, 'accountSlug'>>,
): Promise<Result<ActionCard, 'backend_failed' | 'card_not_found'>> {
  const { backend, integrations, paramsWrites } = context;
  return paramsWrites.run(ref.id, async () => {
    const found = await backend.findOpen(ref);
    if (!found.ok) return found;
    const card = found.value;
    const params = integrations.get(card.kind)?.paramsSchema.safeParse(shown.params).data ?? shown.params;
    const approved = { ...card, params, accountSlug: shown.accountSlug ?? card.accountSlug };
    const edited = takeUserEdit(context, card, params);
    // Laid over what the user has not seen, their edit could make a card that shows one person and goes to another.
    if (isAsApproved({ ...card, params: edited }, approved) && !isDeepStrictEqual(edited, card.params)) {
      const written = await backend.postEditEvents(card, { params: edited });
      if (!written.ok) return err('backend_failed');
    }
    return ok(approved);
  });
}
