/*
 * Reduces a task, its chat session and its follow-up to one state to show. The checks run from
 * strongest to weakest and the first that holds wins, so their order is the rule.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskChat } from '@ostral/core/tasks/waiting-task';

interface TaskSituation {
  task: Pick<TodoTask, 'status' | 'scheduledAt'>;
  session?: Pick<TaskChat, 'sessionState' | 'etlFailed'>;
  isWaiting: boolean;
  hasContinuation: boolean;
}

/** What the user has to do wins over what the agent is doing. */
export function taskDisplayState({ task, session, isWaiting, hasContinuation }: TaskSituation) {
  if (task.status === 'canceled' || task.status === 'done') return task.status;
  if (session?.etlFailed) return 'blocked';
  // Comes before the running check: a waiting task whose session still runs shows as needsReview.
  if (isWaiting) return 'needsReview';
  if (session?.sessionState === 'running') return 'working';
  if (hasContinuation) return 'waiting';
  if (task.status === 'in_progress') return 'inProgress';
  if (task.status === 'suggested') return 'suggested';
  return task.scheduledAt ? 'scheduled' : 'todo';
}

export type TaskDisplayState = ReturnType<typeof taskDisplayState>;
