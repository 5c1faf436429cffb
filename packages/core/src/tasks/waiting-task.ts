import type { LastMessageRole } from '../sessions/session-fields';
import type { ScheduledTaskDispatch } from './scheduled-dispatch';
import { isFinishedTask, type TodoTask } from './task';

/** What of a task's chat tells whether the task waits for the user. */
export interface TaskChat {
  sessionState: string;
  lastMessageRole?: LastMessageRole;
  /** Its agent goes on only once the user has answered, allowed or signed in. */
  isWaitingForUser: boolean;
  etlFailed?: object;
}

interface TaskSituation {
  task: Pick<TodoTask, 'id' | 'status'>;
  chat?: TaskChat;
  /** What its agent has drafted is neither sent nor dismissed. */
  hasOpenDraft: boolean;
  /** Those of any task that the user has neither taken up nor dismissed. */
  failedFollowUps: readonly ScheduledTaskDispatch[];
}

/**
 * A task waits for the user while a draft of its agent is neither sent nor dismissed and, until it is finished, while its
 * agent waits for an answer or stands still after a failure. Every mark, count and list of what waits follows from this.
 */
export function isTaskWaiting({ task, chat, hasOpenDraft, failedFollowUps }: TaskSituation): boolean {
  if (hasOpenDraft) return true;
  if (isFinishedTask(task)) return false;
  if (chat?.isWaitingForUser || chat?.etlFailed) return true;
  if (chat?.sessionState === 'running') return false;
  // Nobody may have watched it fail: a follow-up runs by itself, and the row closes while its agent works.
  return chat?.lastMessageRole === 'error' || failedFollowUps.some(({ taskId }) => taskId === task.id);
}
