import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { useCardDraft } from '../draft-store';
import { isActionCardSendable } from '../sendable';

export type CardSendState = ReturnType<typeof useCardSendState>;

/** Where a card's send stands, by its stored status and by what this page has started. */
export function useCardSendState(card: ActionCard) {
  const { pendingSend, sendResult, accountSwitch } = useCardDraft(card.id);
  const succeeded = sendResult === 'succeeded';
  // The backend can learn of a send much later than this page.
  const isUnrecorded = succeeded && card.status === 'executing';
  const inFlight = (card.status === 'executing' && !isUnrecorded) || pendingSend;
  const executed = card.status === 'executed' || isUnrecorded;
  return {
    inFlight,
    succeeded,
    executed,
    failed: card.status === 'failed' || sendResult === 'failed',
    done: executed || succeeded,
    switchingAccount: accountSwitch !== null,
    locked: !isActionCardSendable(card) || inFlight || succeeded,
  };
}
