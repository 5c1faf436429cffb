import { isWaitingForUser, type SessionListMeta } from '../stores/session/session-list-meta';
import { useHoldsOpenCard } from './use-session-action-cards';

/** Whether the chat has something for the user to answer, to allow or to approve. */
export function useNeedsUser(session: SessionListMeta | undefined): boolean {
  const hasDraft = useHoldsOpenCard(session);
  return session !== undefined && (hasDraft || isWaitingForUser(session));
}
