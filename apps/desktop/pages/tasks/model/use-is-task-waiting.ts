/*
 * Decides whether at least one stored task needs the user, from open action cards, failed
 * follow-ups and the display state of the task. The cards are checked first, then taskDisplayState
 * judges the rest.
 */
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { useMemo } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { useSessionMetaMap } from '../../stores/session/session-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { taskDisplayState } from './task-display-state';
import { findFailedFollowUp, useFailedFollowUps } from './use-failed-follow-up';

/** Whether a task needs the user. The chats of tasks are in no other list. */
export function useIsTaskWaiting(): boolean {
  const tasks = useDataStore((state) => state.tasks);
  const actionCards = useDataStore((state) => state.actionCards);
  const failedFollowUps = useFailedFollowUps(useActiveWorkspaceId() ?? '');
  const metaMap = useSessionMetaMap();
  return useMemo(() => {
    // Gathered once, so that a task costs one set lookup instead of a scan of the cards.
    const drafters = new Set(
      actionCards.filter(({ status }) => OPEN_STATUSES.includes(status)).map(({ sessionId }) => sessionId),
    );
    return tasks.some((task) => {
      // Those of a finished task are still to be sent or dismissed.
      if (task.sessionId && drafters.has(task.sessionId)) return true;
      const session = metaMap.get(task.sessionId ?? '');
      const state = taskDisplayState({
        task,
        session,
        hasContinuation: false,
        hasPendingActionCard: false,
        hasFailedFollowUp: findFailedFollowUp(failedFollowUps, task, session) !== undefined,
      });
      // A task with an open card has returned true above, so passing hasPendingActionCard as false
      // hides nothing here.
      return state === 'needsReview' || state === 'blocked';
    });
  }, [tasks, actionCards, failedFollowUps, metaMap]);
}
