/*
 * Tells which tasks wait for the user by joining each with its chat, its open cards and the failed
 * follow-ups of the workspace. The hook for all stored tasks builds the pairs and asks the hook
 * for a list.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { isTaskWaiting } from '@ostral/core/tasks/waiting-task';
import { useWhichHoldOpenCards } from '../../action-cards/use-session-action-cards';
import { useDataStore } from '../../stores/data/data-state';
import { useSessionMetaMap } from '../../stores/session/session-hooks';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { useFailedFollowUps } from './use-failed-follow-ups';

interface TaskWithChat {
  task: TodoTask;
  chat?: SessionListMeta;
}

/** Tells of each task of the workspace whether it waits for the user. */
export function useWhichTasksWait(workspaceId: string, tasks: readonly TaskWithChat[]): boolean[] {
  // Matched to the tasks by index below, so a task without a chat must keep its undefined slot;
  // filtering it out would shift the later answers by one.
  const holdOpenCards = useWhichHoldOpenCards(tasks.map(({ chat }) => chat));
  const failedFollowUps = useFailedFollowUps(workspaceId);
  return tasks.map((one, index) =>
    isTaskWaiting({ ...one, hasOpenDraft: holdOpenCards[index] === true, failedFollowUps }),
  );
}

/** Whether any does. The chats of tasks are in no other list. */
export function useIsTaskWaiting(): boolean {
  const tasks = useDataStore((state) => state.tasks);
  const chats = useSessionMetaMap();
  const withChats = tasks.map((task) => ({ task, chat: chats.get(task.sessionId ?? '') }));
  return useWhichTasksWait(useActiveWorkspaceId() ?? '', withChats).includes(true);
}
