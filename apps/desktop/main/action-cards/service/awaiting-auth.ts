/*
 * Takes the cards of a workspace that wait for an account and prepares each anew. A card then
 * becomes pending with its routing, fails with a reason, or stays parked. The list only says which
 * cards to look at: each is read again inside its own queue in `paramsWrites`, so that no other
 * write queued there comes between that read and the write. The boolean passed up says whether a
 * card was dealt with, not whether it became ready.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { PreparationError } from '@ostral/action-cards-core/card-errors';
import { applyRouting } from '@ostral/action-cards-core/params/param-changes';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { WorkspaceId } from '@ostral/ids/kinds';
import { type CardRef, sendWithRetry } from './card-backend';
import { startFollowUps } from './follow-ups';
import type { ServiceContext } from './service-context';
import { warn } from './service-log';

/**
 * The missing kind, no connected accounts, leaves a card parked in `recheckCard` and so needs no
 * text. The answer is stored on the card as the reason of its `sendError`.
 */
function createErrorReason(error: Exclude<PreparationError, { kind: 'no_accounts_connected' }>): string {
  switch (error.kind) {
    case 'ambiguous_account':
      return `Multiple ${error.accountKind} accounts could route this card; the original routing decision is no longer valid (candidates: ${error.candidates.join(', ')}).`;
    case 'unknown_slug':
      return `The card was routed to account "${error.slug}" but it no longer exists.`;
    case 'sender_not_found':
      return `The card's sender "${error.sender}" is not owned by any connected account.`;
    case 'account_disconnected':
      return `Account "${error.slug}" is disconnected. Reconnect it and the card will retry.`;
    case 'validation_failed':
      return error.reason;
  }
}

/**
 * Answers true once the failure is saved, since the card has then been dealt with. False means
 * that it is still parked.
 */
async function failCard({ backend }: ServiceContext, card: ActionCard, reason: string): Promise<boolean> {
  const written = await sendWithRetry(() =>
    backend.postStatus(card, { status: 'failed', sendError: { class: 'validation_rejected', reason } }),
  );
  if (!written.ok)
    warn('resolveAwaitingAuth: failed-transition POST failed', { id: card.id, kind: card.kind });
  return written.ok;
}

/** False when the card could not be looked at. A card that has to stay parked is no failure. */
async function recheckCard(context: ServiceContext, ref: CardRef): Promise<boolean> {
  // Read again: the card may have been edited, or released by another check, since it was listed.
  const found = await context.backend.findOpen(ref);
  // A card that is no longer open needs nothing more, so it counts as looked at. Only a failed
  // read does not.
  if (!found.ok) return found.error === 'card_not_found';
  const card = found.value;
  const integration = context.integrations.get(card.kind);
  if (!integration || card.status !== 'awaiting_auth') return true;

  const stored = integration.paramsSchema.safeParse(card.params);
  if (!stored.success)
    return failCard(context, card, `Stored params for ${card.kind} no longer match the current schema.`);
  // May throw. `resolveAwaitingAuth` catches that for each card, which then stays parked.
  const prepared = await integration.onCreate(
    stored.data,
    context.buildCreateContext(card.workspaceId, card.accountSlug),
  );
  if (!prepared.ok) {
    // Whoever connects an app anew may disconnect it first.
    if (prepared.error.kind === 'no_accounts_connected') return true;
    return failCard(context, card, createErrorReason(prepared.error));
  }
  if (prepared.value.status === 'awaiting_auth') return true;

  // A newly prepared account wins. The card's own is used only where preparation names none.
  const { accountSlug = card.accountSlug, resolutionReason } = prepared.value;
  if (!accountSlug) {
    warn('resolveAwaitingAuth: missing accountSlug on prepared + card', { id: card.id });
    return false;
  }
  const params = applyRouting(stored.data, prepared.value.params);
  const routing = { accountSlug, resolutionReason };
  // Params, routing and the change to pending go in one request, so the card cannot become pending
  // without its account.
  const written = await sendWithRetry(() =>
    context.backend.postEditEvents(card, { params, ...routing }, { becomingPending: routing }),
  );
  // Only after the write has landed, and with the card as the backend answered it.
  if (written.ok) startFollowUps(context, written.value.current, prepared.value);
  else warn('resolveAwaitingAuth edits POST failed', { id: card.id });
  return written.ok;
}

/** Makes the parked cards of a workspace ready, or fails them, where their accounts allow. True when all were looked at. */
export async function resolveAwaitingAuth(
  context: ServiceContext,
  workspaceId: WorkspaceId,
): Promise<boolean> {
  const parked = await context.backend.list(workspaceId, ['awaiting_auth']);
  if (!parked.ok) return false;
  let all = true;
  for (const card of parked.value) {
    try {
      // The cards are taken one after another. If the second of three throws, the third is still
      // checked and the answer is false.
      if (!(await context.paramsWrites.run(card.id, () => recheckCard(context, card)))) all = false;
    } catch (error) {
      warn('resolveAwaitingAuth: onCreate threw', { id: card.id, message: toErrorMessage(error) });
      all = false;
    }
  }
  return all;
}
