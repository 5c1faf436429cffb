import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { useMemo, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { useResource } from '../stores/data/data-hooks';
import { type SessionState, useSessionStore } from '../stores/session/session-state';

/**
 * Each heartbeat run has a session of its own, of which only the newest is offered, and a clean-up deletes the old ones.
 * So that one also shows the drafts of earlier runs and those whose session is gone.
 */
function isLeftToHeartbeat({ meta }: SessionState, { sessionId }: ActionCard): boolean {
  const drafter = meta.get(sessionId ?? '');
  return !drafter || isHeartbeatSession(drafter);
}

/** Those of the workspace's cards that the session shows. */
export function useCardsShownIn(sessionId: string, cards: readonly ActionCard[]): ActionCard[] {
  const isHeartbeat = useSessionStore(({ meta }) => isHeartbeatSession(meta.get(sessionId) ?? {}));
  const [heartbeatId, setHeartbeatId] = useState<string>();
  // The user's first reply makes the session their own, but must not take away the drafts that it may be about.
  if (isHeartbeat && heartbeatId !== sessionId) setHeartbeatId(sessionId);
  return useSessionStore(
    useShallow((state) =>
      cards.filter(
        (card) =>
          card.sessionId === sessionId || (heartbeatId === sessionId && isLeftToHeartbeat(state, card)),
      ),
    ),
  );
}

/** The session's cards that are neither sent nor dismissed. */
export function useSessionActionCards(sessionId: string): ActionCard[] {
  const { data } = useResource('actionCards');
  const open = useMemo(() => data.filter(({ status }) => OPEN_STATUSES.includes(status)), [data]);
  return useCardsShownIn(sessionId, open);
}
