import { quoteName } from '@ostral/core/text/quoted-text';
import { dataOrThrow } from './backend-answer';
import type { TaskDeps } from './task-deps';

const inWords = (time: string) =>
  new Date(time).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });

/** What the user can change of a task in the list, for its agent, which would go on with the day that it began with. */
export async function describeTask(
  { taskApi }: Pick<TaskDeps, 'taskApi'>,
  workspaceId: string,
  taskId: string,
): Promise<string> {
  const [{ title, scheduledAt }, pending] = await Promise.all([
    dataOrThrow(taskApi.fetchTask(taskId), 'Failed to fetch task'),
    dataOrThrow(
      taskApi.listScheduledDispatches(workspaceId, { limit: 200, status: 'scheduled' }),
      'Failed to list follow-ups',
    ),
  ]);
  const date = scheduledAt ? `planned for ${inWords(scheduledAt)}` : 'without a date';
  const followUps = pending
    // One that is due may be what this is told with.
    .filter((followUp) => followUp.taskId === taskId && Date.parse(followUp.runAt) > Date.now())
    .map(({ id, runAt }) => `${id} (${inWords(runAt)})`);
  return `In the user's list, your task is now ${quoteName(title)}, ${date}. Follow-ups to come: ${followUps.join(', ') || 'none'}. Where you knew this otherwise, it has changed since.`;
}
