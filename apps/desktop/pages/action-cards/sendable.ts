/*
 * Tells from a card's status alone whether it can be sent.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { isReadyToSend } from '@ostral/action-cards-core/status';

export function isActionCardSendable({ status }: ActionCard): boolean {
  return isReadyToSend(status);
}
