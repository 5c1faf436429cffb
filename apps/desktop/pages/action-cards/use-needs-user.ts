import { isWaitingForUser, type SessionListMeta } from '../stores/session/session-list-meta';
import { useSessionActionCards } from './use-session-action-cards';

/** Whether the chat has something for the user to answer, to allow or to approve. */
export function useNeedsUser(session: SessionListMeta | undefined): boolean {
  const hasDraft = useSessionActionCards(session?.id ?? '').length > 0;
  return session !== undefined && (hasDraft || isWaitingForUser(session));
}
