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

/**
 * A follow-up that could not be delivered never reached the session, so it counts until the session moves on. One that was
 * made for it has a time, but no message yet.
 */
export function useFailedFollowUp(
  { id, workspaceId }: TodoTask,
  session?: SessionProgress,
): ScheduledTaskDispatch | undefined {
  const { data } = failedFollowUps.useEntry([workspaceId]);
  const lastMessageAt = (session?.lastMessageRole && session.lastMessageAt) ?? 0;
  return data
    ?.filter(({ taskId, runAt }) => taskId === id && Date.parse(runAt) >= lastMessageAt)
    .toSorted((a, b) => Date.parse(b.runAt) - Date.parse(a.runAt))[0];
}
