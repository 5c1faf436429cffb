/*
 * Chooses the icons and words that present staged ops and plans. The functions depend only on
 * their arguments and on how times are formatted, so the caller passes in the projects whose names
 * may appear.
 */
import type { BulkOp } from '@ostral/core/tasks/bulk-suggestion';
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { TaskProject } from '@ostral/core/tasks/project';
import { countOf } from '@ostral/core/text/count-of';
import { Archive, Bookmark, CalendarClock, type LucideIcon, Plus, Sparkles, Trash2 } from 'lucide-react';
import { formatStagedTime } from '../model/task-dates';
import { itemCount } from '../staging/staged-ops';

export const KIND_ICONS: Record<BulkOp['kind'], LucideIcon> = {
  schedule: CalendarClock,
  addToProject: Bookmark,
  archive: Archive,
  delete: Trash2,
  create: Plus,
};

/**
 * A plan without ops falls back to the archive icon, so there is always one to render.
 */
export function planIcon(ops: readonly BulkOp[]): LucideIcon {
  return ops.length > 1 ? Sparkles : KIND_ICONS[ops[0]?.kind ?? 'archive'];
}

export function stagedTimeText(scheduledAt: string | undefined): string | undefined {
  const time = parseDueTime(scheduledAt);
  return time === undefined ? undefined : formatStagedTime(time);
}

/** The title of a card, whose ops are all of one kind. */
export function groupTitle(ops: readonly BulkOp[], projects: readonly TaskProject[]): string {
  const [op] = ops;
  // Counts items over all the ops: 2 in one and 3 in another give 5.
  const count = ops.reduce((sum, one) => sum + itemCount(one), 0);
  const items = countOf(count, 'item');
  switch (op?.kind) {
    case 'create':
      return `Create ${countOf(count, 'task')}`;
    case 'addToProject': {
      const name = projects.find(({ id }) => id === op.projectId)?.name ?? 'project';
      // Several ops may have different projects, so no single name is given then. The same holds
      // for times below.
      return `Move ${items} to ${ops.length > 1 ? 'projects' : name}`;
    }
    case 'schedule': {
      if (ops.length > 1) return `Update schedule on ${items}`;
      if (op.clearSchedule) return `Clear schedule on ${items}`;
      const when = stagedTimeText(op.scheduledAt);
      return when ? `Schedule ${items} for ${when}` : `Schedule ${items}`;
    }
    // Also reached without any op, which reads as archiving a count of 0.
    default:
      return `${op?.kind === 'delete' ? 'Delete' : 'Archive'} ${items}`;
  }
}
