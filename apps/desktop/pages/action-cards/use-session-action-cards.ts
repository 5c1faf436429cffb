import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { useMemo } from 'react';
import { useShallow } from 'zustand/shallow';
import { useResource } from '../stores/data/data-hooks';
import { type SessionState, useSessionStore } from '../stores/session/session-state';

/** Each heartbeat run has a session of its own, and only the newest is offered, so that one shows the drafts of all. */
function cardSessionIds({ meta }: SessionState, sessionId: string): string[] {
  const session = meta.get(sessionId);
  if (!session || !isHeartbeatSession(session)) return [sessionId];
  return [...meta.values()]
    .filter((other) => other.workspaceId === session.workspaceId && isHeartbeatSession(other))
    .map(({ id }) => id);
}

/** The sessions whose cards are shown in this one. */
export function useCardSessionIds(sessionId: string): string[] {
  return useSessionStore(useShallow((state) => cardSessionIds(state, sessionId)));
}

/** The session's cards that are neither sent nor dismissed. */
export function useSessionActionCards(sessionId: string): ActionCard[] {
  const { data } = useResource('actionCards');
  const sessionIds = useCardSessionIds(sessionId);
  return useMemo(
    () =>
      data.filter((card) => sessionIds.includes(card.sessionId ?? '') && OPEN_STATUSES.includes(card.status)),
    [data, sessionIds],
  );
}
