import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { resource } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';
import type { SessionListMeta } from '../../stores/session/session-list-meta';

const failedFollowUps = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'scheduledDispatches',
  load: (workspaceId: string) => resource('scheduledDispatches', 'list', { workspaceId, status: 'failed' }),
});

export type SessionProgress = Pick<SessionListMeta, 'lastMessageAt' | 'lastMessageRole'>;

export const useFailedFollowUps = (workspaceId: string) => failedFollowUps.useEntry([workspaceId]).data;

/**
 * A follow-up that could not be delivered never reached the session, so it counts until the session moves on. One that was
 * made for it has a time, but no message yet.
 */
export function findFailedFollowUp(
  failed: readonly ScheduledTaskDispatch[] | null,
  { id }: TodoTask,
  session?: SessionProgress,
): ScheduledTaskDispatch | undefined {
  const lastMessageAt = (session?.lastMessageRole && session.lastMessageAt) ?? 0;
  return failed
    ?.filter(({ taskId, runAt }) => taskId === id && Date.parse(runAt) >= lastMessageAt)
    .toSorted((a, b) => Date.parse(b.runAt) - Date.parse(a.runAt))[0];
}

export function useFailedFollowUp(
  task: TodoTask,
  session?: SessionProgress,
): ScheduledTaskDispatch | undefined {
  return findFailedFollowUp(useFailedFollowUps(task.workspaceId), task, session);
}
