import { lenient } from '@ostral/core/json/lenient';
import type { BulkOp, BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import { z } from 'zod';
import { numberOfTask } from './planner-prompt';

const MAX_SUGGESTIONS = 3;

type KnownRecords = Record<'tasks' | 'projects' | 'labels', readonly { id: string }[]>;

/** A list that drops the entries which do not fit, one by one. */
function survivors<Entry>(entry: z.ZodType<Entry>) {
  return z
    .array(z.unknown())
    .transform((entries) => entries.flatMap((each) => entry.safeParse(each).data ?? []));
}

const filled = z.string().min(1);
const taskIds = z.array(filled).min(1);

const newTask = z.object({
  title: filled,
  labelIds: lenient(z.array(filled)),
  projectId: lenient(z.string()),
  scheduledAt: lenient(z.string()),
});

const op: z.ZodType<BulkOp> = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('schedule'),
    taskIds,
    scheduledAt: lenient(z.string()),
    clearSchedule: lenient(z.literal(true)),
  }),
  z.object({ kind: z.literal('addToProject'), taskIds, projectId: filled }),
  z.object({ kind: z.literal('archive'), taskIds }),
  z.object({ kind: z.literal('delete'), taskIds }),
  z.object({ kind: z.literal('create'), newTasks: survivors(newTask) }),
]);

const toolInput = z.object({
  suggestions: survivors(z.object({ title: filled, detail: filled, ops: survivors(op) })),
});

/** The model's well-formed plans, or nothing when its answer holds no list of plans at all. */
export function parseSuggestions(input: unknown): BulkSuggestion[] | undefined {
  return toolInput.safeParse(input).data?.suggestions;
}

/**
 * Gives the tasks their ids, and drops whatever names a task, project or label that the page did not send, and the plans left
 * empty by that.
 */
export function groundSuggestions(suggestions: BulkSuggestion[], known: KnownRecords): BulkSuggestion[] {
  const taskIds = new Map(known.tasks.map(({ id }, index) => [numberOfTask(index), id]));
  const memberOf = (records: KnownRecords['projects']) => {
    const ids = new Set(records.map(({ id }) => id));
    return (id: string) => ids.has(id);
  };
  const [isProject, isLabel] = [memberOf(known.projects), memberOf(known.labels)];

  function groundOp(proposed: BulkOp): BulkOp[] {
    if (proposed.kind === 'create') {
      const newTasks = proposed.newTasks.filter(
        ({ labelIds = [], projectId }) => labelIds.every(isLabel) && (!projectId || isProject(projectId)),
      );
      return newTasks.length > 0 ? [{ ...proposed, newTasks }] : [];
    }
    if (proposed.kind === 'schedule' && !proposed.scheduledAt && !proposed.clearSchedule) return [];
    if (proposed.kind === 'addToProject' && !isProject(proposed.projectId)) return [];
    const ids = proposed.taskIds.flatMap((number) => taskIds.get(number) ?? []);
    return ids.length === proposed.taskIds.length ? [{ ...proposed, taskIds: ids }] : [];
  }

  return suggestions
    .map((plan) => ({ ...plan, ops: plan.ops.flatMap(groundOp) }))
    .filter(({ ops }) => ops.length > 0)
    .slice(0, MAX_SUGGESTIONS);
}
