import { parseDueTime } from '@ostral/core/tasks/due-time';
import { taskNotes } from '@ostral/core/tasks/user-updates';
import { quoteName, withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { dataOrThrow } from './backend-answer';
import type { TaskDeps } from './task-deps';

const inWords = (time: string | number) =>
  new Date(time).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });

const inNames = (records: { id: string; name: string }[], ids: (string | null)[]) =>
  records.flatMap(({ id, name }) => (ids.includes(id) ? quoteName(name) : [])).join(', ') || 'none';

/**
 * What the user can change of a task in the list, for its agent, which would go on with the day that it began with. Only
 * the project or a label tells one client's "December invoice" from another's. The notes too can have grown since, as the
 * user can have them added to in another chat.
 */
export async function describeTask(
  { taskApi }: Pick<TaskDeps, 'taskApi'>,
  workspaceId: string,
  taskId: string,
): Promise<{ text: string; notes: string }> {
  const listProjects = (archived: boolean) =>
    dataOrThrow(taskApi.listProjects(workspaceId, archived), 'Failed to list projects');
  const [task, active, archived, labels, pending] = await Promise.all([
    dataOrThrow(taskApi.fetchTask(taskId), 'Failed to fetch task'),
    listProjects(false),
    listProjects(true),
    dataOrThrow(taskApi.listLabels(100), 'Failed to list labels'),
    dataOrThrow(
      taskApi.listScheduledDispatches(workspaceId, { limit: 200, status: 'scheduled' }),
      'Failed to list follow-ups',
    ),
  ]);
  const { title, scheduledAt, projectId, labelIds } = task;
  const date = scheduledAt
    ? `planned for ${inWords(parseDueTime(scheduledAt) ?? scheduledAt)}`
    : 'without a date';
  const project = inNames([...active, ...archived], [projectId]);
  const followUps = pending
    // One that is due may be what this is told with.
    .filter((followUp) => followUp.taskId === taskId && Date.parse(followUp.runAt) > Date.now())
    .map(({ id, runAt }) => `${id} (${inWords(runAt)})`);
  return {
    text: `In the user's list, your task is now ${quoteName(title)}, ${date}. Its project: ${project}. Its labels: ${inNames(labels, labelIds)}. Follow-ups to come: ${followUps.join(', ') || 'none'}. Where you knew this otherwise, it has changed since.`,
    notes: withoutSpecialTags(taskNotes(task)),
  };
}
