import type { TodoTask } from '@ostral/core/tasks/task';
import { isWaitingForUser, type SessionListMeta } from '../../stores/session/session-list-meta';

interface TaskSituation {
  task: TodoTask;
  session?: Pick<
    SessionListMeta,
    | 'etlFailed'
    | 'sessionState'
    | 'lastMessageRole'
    | 'hasReviewableAuthRequest'
    | 'hasPendingUserActionRequest'
  >;
  hasContinuation: boolean;
  hasPendingActionCard: boolean;
  hasFailedFollowUp: boolean;
}

/** What the user has to do wins over what the agent is doing. Nothing while the session is at rest. */
function sessionDisplayState({ session, hasPendingActionCard, hasFailedFollowUp }: TaskSituation) {
  if (session?.etlFailed) return 'blocked';
  if (hasPendingActionCard || (session && isWaitingForUser(session))) return 'needsReview';
  if (session?.sessionState === 'running') return 'working';
  // Nobody may have watched it fail: a follow-up runs by itself, and the row closes while its agent works.
  return hasFailedFollowUp || session?.lastMessageRole === 'error' ? 'needsReview' : undefined;
}

export function taskDisplayState(situation: TaskSituation) {
  const { task, hasContinuation } = situation;
  if (task.status === 'canceled' || task.status === 'done') return task.status;
  const activity = sessionDisplayState(situation);
  if (activity) return activity;
  if (hasContinuation) return 'waiting';
  if (task.status === 'in_progress') return 'inProgress';
  if (task.status === 'suggested') return 'suggested';
  return task.scheduledAt ? 'scheduled' : 'todo';
}

export type TaskDisplayState = ReturnType<typeof taskDisplayState>;
