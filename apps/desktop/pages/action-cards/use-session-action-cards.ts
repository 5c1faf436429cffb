import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { useMemo } from 'react';
import { useShallow } from 'zustand/shallow';
import { useResource } from '../stores/data/data-hooks';
import { type SessionState, useSessionStore } from '../stores/session/session-state';

/**
 * Each heartbeat run has a session of its own, of which only the newest is offered, and a clean-up deletes the old ones.
 * So that one also shows the drafts of earlier runs and those whose session is gone.
 */
function isShownIn({ meta }: SessionState, sessionId: string, card: ActionCard): boolean {
  if (card.sessionId === sessionId) return true;
  const session = meta.get(sessionId);
  if (!session || !isHeartbeatSession(session)) return false;
  const drafter = meta.get(card.sessionId ?? '');
  return !drafter || isHeartbeatSession(drafter);
}

/** Those of the workspace's cards that the session shows. */
export function useCardsShownIn(sessionId: string, cards: readonly ActionCard[]): ActionCard[] {
  return useSessionStore(useShallow((state) => cards.filter((card) => isShownIn(state, sessionId, card))));
}

/** The session's cards that are neither sent nor dismissed. */
export function useSessionActionCards(sessionId: string): ActionCard[] {
  const { data } = useResource('actionCards');
  const open = useMemo(() => data.filter(({ status }) => OPEN_STATUSES.includes(status)), [data]);
  return useCardsShownIn(sessionId, open);
}
