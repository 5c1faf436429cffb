/*
 * Sorts open tasks into fixed buckets by due date, and gives the date that puts a new task into a
 * chosen bucket. Both directions share DAYS_AHEAD, so a task lands in the bucket it was added to.
 */
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { TodoTask } from '@ostral/core/tasks/task';
import { endOfDay, startOfDay, startOfTomorrow, toIsoTime } from './task-dates';

const BUCKETS = [
  { bucket: 'today', label: 'Today' },
  { bucket: 'thisWeek', label: 'This week' },
  { bucket: 'later', label: 'Later' },
  { bucket: 'tasks', label: 'Tasks' },
] as const;

type TodoBucket = (typeof BUCKETS)[number]['bucket'];

/**
 * `later` must stay above `thisWeek`, or its new tasks would land in the week.
 */
const DAYS_AHEAD = { today: 0, thisWeek: 6, later: 14 };

/** The date that puts a new task into the bucket. */
export function bucketDueDate(bucket: TodoBucket, now = Date.now()): string | undefined {
  return bucket === 'tasks' ? undefined : toIsoTime(endOfDay(now, DAYS_AHEAD[bucket]));
}

/** By due date alone. A week is the seven days from today. */
export function buildTodoBuckets(openTasks: readonly TodoTask[], now: number) {
  const tomorrow = startOfTomorrow(now);
  // The first moment outside the week: from March 3rd it is the start of March 10th, so the end of
  // the 9th still counts.
  const weekEnd = startOfDay(now, DAYS_AHEAD.thisWeek + 1);
  const byBucket = Object.groupBy(openTasks, (task): TodoBucket => {
    const due = parseDueTime(task.scheduledAt);
    if (due === undefined) return 'tasks';
    if (due < tomorrow) return 'today';
    return due < weekEnd ? 'thisWeek' : 'later';
  });
  return BUCKETS.map((entry) => ({ ...entry, items: byBucket[entry.bucket] ?? [] }));
}
