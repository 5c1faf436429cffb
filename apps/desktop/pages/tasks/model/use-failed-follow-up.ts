import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { resource } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';

const failedFollowUps = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'scheduledDispatches',
  load: (workspaceId: string) => resource('scheduledDispatches', 'list', { workspaceId, status: 'failed' }),
});

/** A follow-up that could not be delivered never reached the session, so it counts until the session moves on. */
export function useFailedFollowUp(
  { id, workspaceId }: TodoTask,
  lastMessageAt = 0,
): ScheduledTaskDispatch | undefined {
  const { data } = failedFollowUps.useEntry([workspaceId]);
  return data
    ?.filter(({ taskId, runAt }) => taskId === id && Date.parse(runAt) >= lastMessageAt)
    .toSorted((a, b) => Date.parse(b.runAt) - Date.parse(a.runAt))[0];
}
