import type { AwaitedReplyOutcome } from '@ostral/action-cards-core/awaited-reply';
import type {
  EditCompanion,
  ParamsEditedPayload,
  StatusChangedPayload,
} from '@ostral/action-cards-core/events';
import { errorAfterChange } from '@ostral/action-cards-core/send-error';
import { canChangeStatus, isEditable } from '@ostral/action-cards-core/status';
import { ApiError } from '../http/api-error';
import { appendEvent, type CardStorage, type StoredCard } from './card-log';
import { armReplyWatch } from './reply-watches';

export function requireEditable({ status }: StoredCard): void {
  if (!isEditable(status))
    throw new ApiError(409, 'not_editable', `A card that is ${status} cannot be edited.`);
}

/** Answers the reply watch when the change was the send. The status that a card already has is accepted as it is. */
export function changeStatus(
  storage: CardStorage,
  card: StoredCard,
  payload: StatusChangedPayload,
): AwaitedReplyOutcome | undefined {
  const isRepeat = payload.status === card.status;
  if (!isRepeat && !canChangeStatus(card.status, payload.status)) {
    throw new ApiError(
      409,
      'invalid_transition',
      `A card that is ${card.status} cannot become ${payload.status}.`,
    );
  }
  // The first answer may have been lost, or have come too late for the run that sent the card.
  if (isRepeat) return card.awaitedReply;
  return storage.db.transaction(() => {
    appendEvent(storage, card.id, { type: 'status_changed', payload });
    return payload.status === 'executed' ? armReplyWatch(storage, card, payload.sendResult) : undefined;
  });
}

function companionStatus(
  card: StoredCard,
  params: unknown,
  { awaitingAuth, becomingPending }: EditCompanion,
): StatusChangedPayload | undefined {
  if (awaitingAuth && becomingPending)
    throw new ApiError(400, 'invalid_request', 'An edit moves a card one way at most.');
  const isParked = card.status === 'awaiting_auth';
  if (awaitingAuth) return isParked ? undefined : { status: 'awaiting_auth', ...awaitingAuth };
  if (isParked) return becomingPending && { status: 'pending', ...becomingPending };
  // With the reason for which it failed gone, it is a draft like any other.
  const isMended = card.status === 'failed' && !errorAfterChange(card.sendError, params);
  return isMended ? { status: 'pending' } : undefined;
}

export function editParams(
  storage: CardStorage,
  card: StoredCard,
  payload: ParamsEditedPayload,
  companion: EditCompanion = {},
): void {
  requireEditable(card);
  const move = companionStatus(card, payload.params, companion);
  const { db } = storage;
  db.transaction(() => {
    // Each holds all params, so it takes the place of the last: a long mail is saved hundreds of times while it is typed.
    db.run("DELETE FROM action_card_events WHERE card_id = ? AND type = 'params_edited'", card.id);
    const accountSlug = payload.accountSlug ?? card.accountSlug ?? undefined;
    appendEvent(storage, card.id, { type: 'params_edited', payload: { ...payload, accountSlug } });
    if (move) appendEvent(storage, card.id, { type: 'status_changed', payload: move });
  });
}
