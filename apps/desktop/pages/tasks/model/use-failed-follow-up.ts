/*
 * Keeps the failed scheduled dispatches of a workspace in a keyed cache and picks out the one that
 * belongs to a given task. The hook for one task reads the list under the task's own workspaceId,
 * then leaves the matching to findFailedFollowUp.
 */
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { findFailedFollowUp, type TaskProgress } from '@ostral/core/tasks/waiting-task';
import { resource } from '../../bridge-client/requests';
import { createKeyedCache } from '../../stores/data/keyed-cache';

const failedFollowUps = createKeyedCache({
  scope: 'workspace',
  invalidatedBy: 'scheduledDispatches',
  load: (workspaceId: string) => resource('scheduledDispatches', 'list', { workspaceId, status: 'failed' }),
});

/**
 * Shared by all renders without data, so that a memo that depends on the list sees the same
 * reference.
 */
const NONE: ScheduledTaskDispatch[] = [];

export const useFailedFollowUps = (workspaceId: string) =>
  failedFollowUps.useEntry([workspaceId]).data ?? NONE;

export function useFailedFollowUp(task: TodoTask, session?: TaskProgress): ScheduledTaskDispatch | undefined {
  return findFailedFollowUp(useFailedFollowUps(task.workspaceId), task, session);
}
