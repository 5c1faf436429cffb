import type { IpcResponse } from '@ostral/contract/envelope';
import type { BulkNewTask } from '@ostral/core/tasks/bulk-suggestion';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import { requestNewTask, requestTaskCommand } from '../actions/task-requests';
import { parseTime, toIsoTime } from '../model/task-dates';
import { splitTaskText } from '../model/task-text';
import { keepItems, type StagedOp, type TargetingOp } from './staged-ops';

export interface BulkOutcome {
  succeeded: number;
  /** One message for each item that failed. */
  failures: string[];
  /** Undoes the items that succeeded. */
  revert?: () => Promise<BulkOutcome>;
}

type ItemResult = { failure: string } | { undo?: TaskCommand };

function resultOf(
  answer: IpcResponse<TodoTask>,
  undoOf?: (task: TodoTask) => TaskCommand | undefined,
): ItemResult {
  return answer.ok ? { undo: undoOf?.(answer.data) } : { failure: answer.error.message };
}

/** The model may write a time without an offset, which means local time, or something that is no time at all. */
function suggestedTime(text: string | undefined) {
  const time = parseTime(text);
  return time === undefined
    ? undefined
    : ({ scheduledAt: toIsoTime(time), scheduledAtSource: 'agent_suggestion' } as const);
}

function commandFor(op: TargetingOp, id: string): TaskCommand | undefined {
  if (op.kind === 'archive') return { action: 'complete', id };
  if (op.kind === 'delete') return { action: 'dismiss', id };
  if (op.kind === 'addToProject')
    return op.projectId ? { action: 'update', id, projectId: op.projectId } : undefined;
  const time = op.clearSchedule
    ? { scheduledAt: null, scheduledAtSource: null }
    : suggestedTime(op.scheduledAt);
  return time && { action: 'update', id, ...time };
}

function undoFor({ kind }: TargetingOp, before: TodoTask): TaskCommand {
  const { id, scheduledAt, scheduledAtSource, projectId, status, sessionId } = before;
  if (kind === 'schedule') return { action: 'update', id, scheduledAt, scheduledAtSource };
  if (kind === 'addToProject') return { action: 'update', id, projectId };
  return { action: 'restore', id, status, sessionId };
}

async function createItem({ title, projectId, labelIds, scheduledAt }: BulkNewTask): Promise<ItemResult> {
  const text = splitTaskText(title);
  if (!text) return { failure: 'Cannot create a task without a title' };
  const answer = await requestNewTask({ ...text, projectId, labelIds, ...suggestedTime(scheduledAt) });
  return resultOf(answer, ({ id }) => ({ action: 'dismiss', id }));
}

async function changeItem(op: TargetingOp, id: string, before: TodoTask | undefined): Promise<ItemResult> {
  const command = commandFor(op, id);
  if (!command) return { failure: 'Missing parameters for bulk op' };
  return resultOf(await requestTaskCommand(command), () => before && undoFor(op, before));
}

/** One after another; a failed item does not stop the rest. */
async function runItems(items: readonly (() => Promise<ItemResult>)[]): Promise<BulkOutcome> {
  const failures: string[] = [];
  const undos: TaskCommand[] = [];
  for (const item of items) {
    const result = await item();
    if ('failure' in result) failures.push(result.failure);
    else if (result.undo) undos.push(result.undo);
  }
  const revert = () => runItems(undos.map((undo) => async () => resultOf(await requestTaskCommand(undo))));
  return { succeeded: items.length - failures.length, failures, ...(undos.length > 0 && { revert }) };
}

/**
 * `tasks` are the snapshots that an undo puts back: a task that is not among them cannot be undone. What failed is answered
 * as `unapplied`, to be tried again.
 */
export async function applyBulkOpGroup(
  ops: readonly StagedOp[],
  tasks: readonly TodoTask[],
): Promise<BulkOutcome & { unapplied: StagedOp[] }> {
  const before = new Map(tasks.map((task) => [task.id, task]));
  const failed = new Set<string>();
  const item = (id: string, run: () => Promise<ItemResult>) => async () => {
    const result = await run();
    if ('failure' in result) failed.add(id);
    return result;
  };
  const outcome = await runItems(
    ops.flatMap((op) =>
      op.kind === 'create'
        ? op.newTasks.map((task) => item(task.clientId, () => createItem(task)))
        : op.taskIds.map((id) => item(id, () => changeItem(op, id, before.get(id)))),
    ),
  );
  return { ...outcome, unapplied: keepItems(ops, (id) => failed.has(id)) };
}
