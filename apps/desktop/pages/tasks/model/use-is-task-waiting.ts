import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { useDataStore } from '../../stores/data/data-state';
import { isWaitingForUser } from '../../stores/session/session-list-meta';
import { useSessionStore } from '../../stores/session/session-state';
import { isOpenTask } from './section-tasks';

/** Whether an open task needs the user. The chats of tasks are in no other list. */
export function useIsTaskWaiting(): boolean {
  const tasks = useDataStore((state) => state.tasks);
  const actionCards = useDataStore((state) => state.actionCards);
  return useSessionStore(({ meta }) =>
    tasks.filter(isOpenTask).some(({ sessionId }) => {
      const session = sessionId && meta.get(sessionId);
      return (
        session &&
        (isWaitingForUser(session) ||
          actionCards.some((card) => card.sessionId === sessionId && OPEN_STATUSES.includes(card.status)))
      );
    }),
  );
}
