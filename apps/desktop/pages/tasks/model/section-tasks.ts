import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { parseTime, startOfTomorrow } from './task-dates';

export const OPEN_GROUPS = ['today', 'inProgress', 'tasks', 'waiting', 'later'] as const;
export const TODAY_GROUPS = ['today', 'inProgress', 'waiting'] as const;

export type TaskGroup = (typeof OPEN_GROUPS)[number] | 'completed';
export type TaskGroups = Record<TaskGroup, TodoTask[]>;

/** What decides a task's group, apart from the task. */
export interface Sectioning {
  now: number;
  /** The pending follow-ups. A task that has one is waiting. */
  continuations: readonly ScheduledTaskDispatch[];
}

/** A suggestion is not the user's task until it is accepted. */
export function isOpenTask(task: TodoTask): boolean {
  return !isFinishedTask(task) && task.status !== 'suggested';
}

const LAST = Number.MAX_SAFE_INTEGER;

/** Stable, so tasks that rank alike keep the backend's order: newest first. */
function sortedBy(tasks: readonly TodoTask[], rank: (task: TodoTask) => number): TodoTask[] {
  return tasks
    .map((task) => ({ task, rank: rank(task) }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ task }) => task);
}

/** Soonest due first, so overdue tasks lead and undated ones follow. */
export const sortOpenTasks = (tasks: readonly TodoTask[]) =>
  sortedBy(tasks, (task) => parseDueTime(task.scheduledAt) ?? LAST);

export const sortClosedTasks = (tasks: readonly TodoTask[]) =>
  sortedBy(tasks, (task) => -(parseTime(task.updatedAt) ?? 0));

/** Splits tasks into the groups of every task list, each in its order. */
export function sectionTasks(tasks: readonly TodoTask[], { now, continuations }: Sectioning): TaskGroups {
  const tomorrow = startOfTomorrow(now);
  const resumeTimes = new Map<string, number>();
  for (const { taskId, runAt } of continuations)
    resumeTimes.set(taskId, Math.min(parseTime(runAt) ?? LAST, resumeTimes.get(taskId) ?? LAST));

  function groupOf(task: TodoTask): TaskGroup | 'none' {
    if (isFinishedTask(task)) return 'completed';
    if (task.status === 'suggested') return 'none';
    if (resumeTimes.has(task.id)) return 'waiting';
    if (task.status === 'in_progress') return 'inProgress';
    const due = parseDueTime(task.scheduledAt);
    if (due === undefined) return 'tasks';
    return due < tomorrow ? 'today' : 'later';
  }

  const groups = Object.groupBy(tasks, groupOf);
  return {
    today: sortOpenTasks(groups.today ?? []),
    inProgress: sortOpenTasks(groups.inProgress ?? []),
    tasks: sortOpenTasks(groups.tasks ?? []),
    waiting: sortedBy(groups.waiting ?? [], ({ id }) => resumeTimes.get(id) ?? LAST),
    later: sortOpenTasks(groups.later ?? []),
    completed: sortClosedTasks(groups.completed ?? []),
  };
}

export function tasksIn(groups: TaskGroups, names: readonly TaskGroup[]): TodoTask[] {
  return names.flatMap((name) => groups[name]);
}

/** What is due today, and what is under way or waiting unless it is due on a later day. */
export function selectTodayTasks(tasks: readonly TodoTask[], sectioning: Sectioning): TodoTask[] {
  const tomorrow = startOfTomorrow(sectioning.now);
  const notLater = tasks.filter((task) => (parseDueTime(task.scheduledAt) ?? 0) < tomorrow);
  return tasksIn(sectionTasks(notLater, sectioning), TODAY_GROUPS);
}
