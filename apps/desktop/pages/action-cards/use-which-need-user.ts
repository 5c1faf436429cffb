import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useWhichHoldOpenCards } from './use-session-action-cards';

/** Tells of each chat whether it has something for the user to answer, to allow or to approve. */
export function useWhichNeedUser(sessions: readonly (SessionListMeta | undefined)[]): boolean[] {
  const holdOpenCards = useWhichHoldOpenCards(sessions);
  return sessions.map((session, index) => session?.isWaitingForUser || holdOpenCards[index] === true);
}
