import { isDeepStrictEqual } from 'node:util';
import {
  type ActionCard,
  type CardContext,
  type CardParams,
  contextMessages,
  conversationLabel,
} from '@ostral/action-cards-core/action-card';
import type { EditOutcome } from '@ostral/action-cards-core/integration';
import { applyRouting } from '@ostral/action-cards-core/params/param-changes';
import { findReplyAddressees } from '@ostral/action-cards-core/reply-addressees';
import { isReadyToSend } from '@ostral/action-cards-core/status';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { CardRef } from './card-backend';
import type { ServiceContext } from './service-context';
import { warn } from './service-log';
import { visibleText } from './visible-text';

async function applyDeferredParams(
  { backend, paramsWrites }: ServiceContext,
  card: ActionCard,
  patch: CardParams,
): Promise<void> {
  if (Object.keys(patch).length === 0) return;
  await paramsWrites.run(card.id, async () => {
    const latest = await backend.findOpen(card);
    if (!latest.ok || !isReadyToSend(latest.value.status)) return;
    const { accountSlug, params } = latest.value;
    // The patch was looked up for one sender, and says nothing of the one that the card has moved on to.
    if (accountSlug !== card.accountSlug || params.sender !== card.params.sender) return;
    // Nor does it name those who get an answer to another message.
    const { toOverride, replyAddressees, ...ofSender } = patch;
    const current = isSameConversation(params, card.params) ? patch : ofSender;
    await backend.postEditEvents(card, {
      params: applyRouting(params, { ...params, ...current }),
    });
  });
}

/** Whether both go to the same place, so that what is shown of the one holds for the other. */
export function isSameConversation(one: CardParams, other: CardParams): boolean {
  return isDeepStrictEqual([one.destination, one.threadTs], [other.destination, other.threadTs]);
}

async function attachContext(
  { backend, paramsWrites }: ServiceContext,
  card: ActionCard,
  thread: CardContext,
): Promise<void> {
  await paramsWrites.run(card.id, async () => {
    const latest = await backend.findOpen(card);
    if (!latest.ok) return;
    const { accountSlug, params } = latest.value;
    // A slow read must not put one recipient's name and messages on a card that now goes to another, or from elsewhere.
    if (accountSlug === card.accountSlug && isSameConversation(params, card.params))
      await backend.postContext(card, visibleText(thread));
  });
}

const wordsOf = (thread: CardContext | null) =>
  contextMessages(thread).map(({ body, threadReplies = [] }) => [
    body,
    ...threadReplies.map((reply) => reply.body),
  ]);

/**
 * A draft can wait for days, and the user has to see who has joined and what has been written before they answer, and whom
 * the answer goes to if nobody could say so when it was drafted.
 */
export async function refreshThread(context: ServiceContext, ref: CardRef): Promise<void> {
  const found = await context.backend.findOpen(ref);
  if (!found.ok || !found.value.context || !isReadyToSend(found.value.status)) return;
  const { id, kind, workspaceId, accountSlug, params, context: shown } = found.value;
  const field = params.threadTs ? 'threadTs' : 'destination';
  // The card goes where it went.
  const step = await context.integrations.get(kind)?.onEdit?.({ field, value: params[field] }, params, {
    ...context.buildCreateContext(workspaceId),
    actionCardId: id,
    accountSlug,
  });
  if (!step?.ok) return;
  if (findReplyAddressees(params, null).length === 0) {
    const { toOverride, replyAddressees } = {
      ...step.value.params,
      ...(await step.value.deferredParams?.()),
    };
    await applyDeferredParams(context, found.value, withoutUndefined({ toOverride, replyAddressees }));
  }
  const thread = await step.value.contextFetcher?.();
  // Nothing comes back where the service cannot be reached.
  if (!thread || contextMessages(thread).length === 0) return;
  const [now, before] = [thread, shown].map((read) => [conversationLabel(read), wordsOf(read)]);
  if (!isDeepStrictEqual(now, before)) await attachContext(context, found.value, thread);
}

/** Starts the work that only decorates a stored card. Nobody waits for it, and its failures are only logged. */
export function startFollowUps(
  context: ServiceContext,
  card: ActionCard,
  { contextFetcher, deferredParams }: Pick<EditOutcome, 'contextFetcher' | 'deferredParams'>,
): void {
  const logFailure = (step: string) => (error: unknown) =>
    warn(`${step} failed`, { id: card.id, message: toErrorMessage(error) });
  contextFetcher?.()
    .then((thread) => attachContext(context, card, thread))
    .catch(logFailure('attachContext'));
  deferredParams?.()
    .then((patch) => applyDeferredParams(context, card, patch))
    .catch(logFailure('applyDeferredParams'));
}
