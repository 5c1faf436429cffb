/*
 * Refreshes the news of the workspaces once at start and again whenever an invalidation for a
 * watched resource is sent. What the service reports as changed goes out as an invalidation of its
 * own.
 */
import { listFailedFollowUps, listOpenTasks } from '../../tasks/list-tasks';
import { WorkspaceNewsService } from '../../workspace/workspace-news';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';
import type { createTaskServices } from './tasks';

/** Resources with which the lists' marks change. A sign-in changes them all. */
const WATCHED = ['actionCards', 'tasks', 'scheduledDispatches', 'config'];

export function createWorkspaceNews({
  sessionManager,
  taskApi,
  lifecycle,
  invalidations,
  broadcastInvalidation,
}: CoreServices & SessionGroup & ReturnType<typeof createTaskServices>) {
  const workspaceNews = new WorkspaceNewsService({
    context: sessionManager.context,
    listOpenTasks: (workspaceId) => listOpenTasks(taskApi, workspaceId),
    listFailedFollowUps: (workspaceId) => listFailedFollowUps(taskApi, workspaceId),
    // `workspaceNews` is not among the watched resources, so this broadcast sets off no further
    // refresh. Adding it to `WATCHED` could make the two feed each other.
    onChanged: () => broadcastInvalidation('workspaceNews'),
  });
  invalidations.on('sent', (resource) => {
    if (WATCHED.includes(resource)) void workspaceNews.refresh();
  });
  lifecycle.add({ name: 'the news of the workspaces', start: () => void workspaceNews.refresh() });
  return { workspaceNews };
}
