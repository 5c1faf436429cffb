/*
 * Answers whether a chat has an action card in an open status; a null session id gives false.
 */
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { useDataStore } from '../../stores/data/data-state';

export function useHasPendingActionCard(sessionId: string | null): boolean {
  return useDataStore(
    ({ actionCards }) =>
      sessionId !== null &&
      actionCards.some((card) => card.sessionId === sessionId && OPEN_STATUSES.includes(card.status)),
  );
}
