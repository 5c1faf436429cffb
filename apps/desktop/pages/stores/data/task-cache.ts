import type { TodoTask } from '@ostral/core/tasks/task';
import { shallow } from 'zustand/shallow';
import { useDataStore } from './data-state';

const PLACEHOLDER_PREFIX = 'placeholder:';

/** Tasks created in this page that no fetched list has shown yet. */
const unlisted = new Set<string>();
/** By task id, the id of the placeholder that stood in for it. */
const placeholderIds = new Map<string, string>();

export const newPlaceholderId = () => `${PLACEHOLDER_PREFIX}${crypto.randomUUID()}`;

export const isPlaceholder = ({ id }: TodoTask) => id.startsWith(PLACEHOLDER_PREFIX);

/** Stays the same when a placeholder gives way to its task, so that the row is not drawn anew. */
export const stableKeyOf = ({ id }: TodoTask) => placeholderIds.get(id) ?? id;

function isSameTask({ labelIds, project, ...fields }: TodoTask, other: TodoTask): boolean {
  const { labelIds: otherLabelIds, project: otherProject, ...otherFields } = other;
  return shallow(fields, otherFields) && shallow(labelIds, otherLabelIds) && shallow(project, otherProject);
}

/**
 * Lays a fetched list over the cached one. An unchanged task keeps its identity, so that only changed rows are drawn
 * again, and a list that was read before a change made here does not take that change back.
 */
export function reconcileTasks(fetched: readonly TodoTask[]): TodoTask[] {
  const cached = useDataStore.getState().tasks;
  const cachedById = new Map(cached.map((task) => [task.id, task]));
  const placeholders = cached.filter(isPlaceholder);
  const listed = fetched.flatMap((task) => {
    unlisted.delete(task.id);
    const known = cachedById.get(task.id);
    // The list can be quicker than the answer to the creation, which will bring the task in.
    if (!known) return placeholders.some(({ title }) => title === task.title) ? [] : task;
    return Date.parse(known.updatedAt) > Date.parse(task.updatedAt) || isSameTask(known, task) ? known : task;
  });
  const tasks = [...cached.filter((task) => isPlaceholder(task) || unlisted.has(task.id)), ...listed];
  return shallow(tasks, cached) ? cached : tasks;
}

function changeTasks(change: (tasks: TodoTask[]) => TodoTask[]): void {
  useDataStore.setState(({ tasks }) => ({ tasks: change(tasks) }));
}

export function showPlaceholder(placeholder: TodoTask): void {
  changeTasks((tasks) => [placeholder, ...tasks]);
}

/** Puts the created task in the placeholder's place, or without one takes the placeholder back. */
export function settlePlaceholder(placeholderId: string, created?: TodoTask): void {
  if (created) {
    unlisted.add(created.id);
    placeholderIds.set(created.id, placeholderId);
  }
  changeTasks((tasks) => tasks.flatMap((task) => (task.id === placeholderId ? (created ?? []) : task)));
}

/** Shows the answer to a command without waiting for the whole list to be fetched again. */
export function showChangedTask(changed: TodoTask): void {
  const isOlder = ({ id, updatedAt }: TodoTask) =>
    id === changed.id && Date.parse(updatedAt) <= Date.parse(changed.updatedAt);
  changeTasks((tasks) => tasks.map((task) => (isOlder(task) ? changed : task)));
}
