import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { isReadyToSend } from '@ostral/action-cards-core/status';

export function isActionCardSendable({ status }: ActionCard): boolean {
  return isReadyToSend(status);
}

/** The last send may have gone out, so another takes more than one press. */
export function mayAlreadyBeSent({ sendError }: ActionCard): boolean {
  return sendError?.class === 'outcome_unknown';
}
