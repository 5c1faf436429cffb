/*
 * Cuts records down to the fields an agent may see and wraps operation results as tool results. A
 * view turns one record into a plain object; the two result makers take a type tag and a view, and
 * return a converter that applies the view on success and passes on the message alone on failure.
 * The picked names work as an allowlist, so a field added to a record stays out of the answer
 * until it is named here.
 */
import { pick } from '@ostral/core/records/pick';
import { localDueTime } from '@ostral/core/tasks/due-time';
import type { TaskProject } from '@ostral/core/tasks/project';
import type { ReviewItem } from '@ostral/core/tasks/review-item';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskLabel } from '@ostral/core/tasks/task-label';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import type { TaskServiceResult } from '../task-operations';

// The fields of each record that the agent is shown.

export const taskToolView = (task: TodoTask) =>
  pick(task, [
    'id',
    'origin',
    'sourceId',
    'projectId',
    'labelIds',
    'title',
    'description',
    'rationale',
    'goalReady',
    'status',
  ]);

/**
 * Spreads the single-task view, so a field added there shows up in lists too.
 */
export const taskListToolView = (task: TodoTask) => ({
  ...taskToolView(task),
  scheduledAt: localDueTime(task.scheduledAt),
  scheduledAtSource: task.scheduledAtSource,
  // Of a finished one, this is when.
  updatedAt: task.updatedAt,
});

export const projectToolView = (project: TaskProject) =>
  pick(project, ['id', 'name', 'icon', 'archived', 'taskCount']);

export const labelToolView = (label: TaskLabel) => pick(label, ['id', 'name', 'icon']);

export const reviewItemToolView = (item: ReviewItem) =>
  pick(item, ['id', 'source', 'sourceId', 'kind', 'title', 'body', 'slackDetails', 'status']);

export const scheduledDispatchToolView = (followUp: ScheduledTaskDispatch) =>
  pick(followUp, ['id', 'taskId', 'instruction', 'agentMessage', 'runAt', 'status', 'failureMessage']);

/** Makes the function that turns an operation's result into a tool result of this type. */
export function itemResult<Item>(type: string, view: (item: Item) => object) {
  return (result: TaskServiceResult<Item>): ToolResult =>
    result.ok ? jsonResult({ type, item: view(result.data) }) : errorResult(result.message);
}

export function listResult<Item>(type: string, view: (item: Item) => object) {
  // An empty list is a success with no items. The view is handed straight to map, so an optional
  // second parameter on it would receive the index.
  return (result: TaskServiceResult<Item[]>): ToolResult =>
    result.ok ? jsonResult({ type, items: result.data.map(view) }) : errorResult(result.message);
}
