import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { useMemo, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { useResource } from '../stores/data/data-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { type SessionState, useSessionStore } from '../stores/session/session-state';
import { useSentCards, withSentCards } from './sent-cards';

/**
 * Each run of the heartbeat or of an automation has a session of its own, of which only the newest is offered. So each
 * also shows the drafts of the others, and the heartbeat's those whose session is gone.
 */
function drafterOf({ meta }: Pick<SessionState, 'meta'>, { sessionId }: ActionCard): string | undefined {
  const session = meta.get(sessionId ?? '');
  return session ? starterOf(session) : 'heartbeat';
}

/** `starter` is who started the session, if it was not the user. */
function shows(
  state: Pick<SessionState, 'meta'>,
  { id, starter }: { id: string; starter?: string },
  card: ActionCard,
): boolean {
  return card.sessionId === id || (starter !== undefined && drafterOf(state, card) === starter);
}

/** The workspace's cards that are neither sent nor dismissed, and for a moment those that this page has sent. */
export function useShownCards(): ActionCard[] {
  const { data } = useResource('actionCards');
  const { placed } = useSentCards();
  return useMemo(() => {
    const open = data.filter(({ status }) => OPEN_STATUSES.includes(status));
    return withSentCards(open, placed);
  }, [data, placed]);
}

/** Those of them that the session shows, its own first. */
export function useSessionActionCards(sessionId: string): ActionCard[] {
  const cards = useShownCards();
  const starter = useSessionStore(({ meta }) => starterOf(meta.get(sessionId) ?? {}));
  const [run, setRun] = useState(starter ? { sessionId, starter } : undefined);
  // The user's first reply makes the session their own, but must not take away the drafts that it may be about.
  if (starter && run?.sessionId !== sessionId) setRun({ sessionId, starter });
  const shown = { id: sessionId, starter: run?.sessionId === sessionId ? run.starter : undefined };
  const isOther = (card: ActionCard) => Number(card.sessionId !== sessionId);
  return useSessionStore(
    useShallow((state) =>
      cards.filter((card) => shows(state, shown, card)).sort((a, b) => isOther(a) - isOther(b)),
    ),
  );
}

/** Whether the session, once opened, shows a card that is neither sent nor dismissed. */
export function holdsOpenCard(
  session: SessionListMeta | undefined,
  cards: readonly ActionCard[],
  state: Pick<SessionState, 'meta'>,
): boolean {
  return cards.some(
    (card) =>
      session !== undefined &&
      OPEN_STATUSES.includes(card.status) &&
      shows(state, { id: session.id, starter: starterOf(session) }, card),
  );
}

export function useWhichHoldOpenCards(sessions: readonly (SessionListMeta | undefined)[]): boolean[] {
  const { data } = useResource('actionCards');
  // Few of thousands, which each of thousands of sessions would go through.
  const open = useMemo(() => data.filter(({ status }) => OPEN_STATUSES.includes(status)), [data]);
  return useSessionStore(
    useShallow((state) => sessions.map((session) => holdsOpenCard(session, open, state))),
  );
}
