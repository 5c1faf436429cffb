import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { useMemo } from 'react';
import { useResource } from '../stores/data/data-hooks';

/** The session's cards that are neither sent nor dismissed. */
export function useSessionActionCards(sessionId: string): ActionCard[] {
  const { data } = useResource('actionCards');
  return useMemo(
    () => data.filter((card) => card.sessionId === sessionId && OPEN_STATUSES.includes(card.status)),
    [data, sessionId],
  );
}
