/*
 * Sorts review items by time and gathers them into groups that the queue steps through. Each group
 * takes its title, task and overview from its newest item, which is why the sort has to come
 * before the grouping.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { taskNotes } from '@ostral/core/tasks/user-updates';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { ReviewQueueItem } from './review-item';

/** Newest first. */
type GroupItems = [ReviewQueueItem, ...ReviewQueueItem[]];

export interface ReviewQueueGroup {
  id: string;
  title: string;
  task: TodoTask | null;
  items: GroupItems;
  overview: { label: string; title: string; body: string }[];
}

function buildReviewGroupOverview(items: GroupItems, task: TodoTask | null): ReviewQueueGroup['overview'] {
  // The first item is the newest, and its texts stand for the whole group.
  const [{ summary, overview }] = items;
  // The set drops repeats: three cards with two distinct statuses read "3 cards waiting", followed
  // by those two.
  const statuses = [...new Set(items.map((item) => item.summary.statusLabel))].join(', ');
  return [
    {
      label: 'Decision needed',
      title: overview.title,
      body: items.length === 1 ? overview.body : `${items.length} cards waiting: ${statuses}.`,
    },
    {
      label: 'Task context',
      title: trimmedText(task?.title) ?? 'No linked task',
      body: task
        ? taskNotes(task) || 'This task has no description.'
        : 'This review item is not linked to a task.',
    },
    {
      label: 'Key context',
      title: summary.subject ?? summary.target ?? summary.title,
      body: summary.message ?? summary.responseLabel,
    },
  ];
}

/** One group for each task, and for each session without one. Tasks come first, and then what is newest. */
export function groupReviewItems(items: readonly ReviewQueueItem[]): ReviewQueueGroup[] {
  const byKey = new Map<string, GroupItems>();
  for (const item of items.toSorted((a, b) => b.sortTimestampMs - a.sortTimestampMs)) {
    // An item with neither task nor session falls back to its own id and so forms a group alone.
    const key = item.task?.id ?? item.sessionId ?? item.id;
    const earlier = byKey.get(key);
    byKey.set(key, earlier ? [...earlier, item] : [item]);
  }
  // The map yields keys in order of first insertion, so groups come out newest first. The sort by
  // task is stable and keeps that order within both halves.
  return [...byKey]
    .map(([id, items]) => {
      const [{ task, summary }] = items;
      const title = trimmedText(task?.title) ?? summary.title;
      return { id, title, task, items, overview: buildReviewGroupOverview(items, task) };
    })
    .sort((a, b) => Number(b.task !== null) - Number(a.task !== null));
}
