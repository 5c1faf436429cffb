import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { TodoTask } from '@ostral/core/tasks/task';
import { isOpenTask } from './section-tasks';

/** The tasks that came from one of the app's connected accounts. */
export function tasksOfApp(app: IntegrationListItem, tasks: readonly TodoTask[]): TodoTask[] {
  return tasks.filter(({ sourceId }) => app.connectedAccounts?.some(({ id }) => id === sourceId));
}

/** The connected apps, that with the most open tasks first. */
export function appsWithTaskCounts(apps: readonly IntegrationListItem[], tasks: readonly TodoTask[]) {
  const open = tasks.filter((task) => task.sourceId && isOpenTask(task));
  return apps
    .filter((app) => app.connectedAccounts?.length)
    .map((app) => ({ app, taskCount: tasksOfApp(app, open).length }))
    .sort((a, b) => b.taskCount - a.taskCount || a.app.name.localeCompare(b.app.name));
}
