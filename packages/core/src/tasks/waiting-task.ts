import type { LastMessageRole } from '../sessions/session-fields';
import type { ScheduledTaskDispatch } from './scheduled-dispatch';
import { isFinishedTask, type TodoTask } from './task';

export interface TaskProgress {
  lastMessageAt?: number;
  lastMessageRole?: LastMessageRole;
}

/** What of a task's chat tells whether the task waits for the user. */
export interface TaskChat extends TaskProgress {
  sessionState: string;
  /** Its agent goes on only once the user has answered, allowed or signed in. */
  isWaitingForUser: boolean;
  etlFailed?: object;
}

interface TaskSituation {
  task: Pick<TodoTask, 'id' | 'status'>;
  chat?: TaskChat;
  /** What its agent has drafted is neither sent nor dismissed. */
  hasOpenDraft: boolean;
  /** Those of any task. */
  failedFollowUps: readonly ScheduledTaskDispatch[];
}

/**
 * A follow-up that could not be delivered never reached the chat, so it counts until the chat moves on. One that was made
 * for it has a time, but no message yet.
 */
export function findFailedFollowUp(
  failed: readonly ScheduledTaskDispatch[],
  { id }: Pick<TodoTask, 'id'>,
  chat?: TaskProgress,
): ScheduledTaskDispatch | undefined {
  const lastMessageAt = (chat?.lastMessageRole && chat.lastMessageAt) ?? 0;
  return failed
    .filter(({ taskId, runAt }) => taskId === id && Date.parse(runAt) >= lastMessageAt)
    .toSorted((a, b) => Date.parse(b.runAt) - Date.parse(a.runAt))[0];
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
  return chat?.lastMessageRole === 'error' || findFailedFollowUp(failedFollowUps, task, chat) !== undefined;
}
