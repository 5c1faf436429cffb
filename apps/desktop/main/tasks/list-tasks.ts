import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskFilters } from '@ostral/core/tasks/task-input';
import { dataOrThrow } from './backend-answer';
import type { TaskApi } from './task-api';

const PAGE_SIZE = 50;

/** Every task of a workspace, page by page. */
export async function listTasks(
  taskApi: TaskApi,
  workspaceId: string,
  filters: TaskFilters = {},
): Promise<TodoTask[]> {
  // By id: a task created between two pages pushes one that was read already onto the next page.
  const tasks = new Map<string, TodoTask>();
  for (let offset = 0; ; offset += PAGE_SIZE) {
    const request = taskApi.listTasks(workspaceId, { limit: PAGE_SIZE, offset }, filters);
    const page = await dataOrThrow(request, 'tasks list failed');
    for (const task of page) tasks.set(task.id, task);
    if (page.length < PAGE_SIZE) return [...tasks.values()];
  }
}

/** Those that the user has taken on and not finished. The finished ones grow to thousands. */
export async function listOpenTasks(taskApi: TaskApi, workspaceId: string): Promise<TodoTask[]> {
  const lists = (['todo', 'in_progress'] as const).map((status) =>
    listTasks(taskApi, workspaceId, { status }),
  );
  return (await Promise.all(lists)).flat();
}

export function listFailedFollowUps(taskApi: TaskApi, workspaceId: string): Promise<ScheduledTaskDispatch[]> {
  const request = taskApi.listScheduledDispatches(workspaceId, { status: 'failed', limit: 200 });
  return dataOrThrow(request, 'scheduled dispatch list failed');
}
