import type { IpcResponse } from '@ostral/contract/envelope';
import { pick } from '@ostral/core/records/pick';
import type { BulkNewTask } from '@ostral/core/tasks/bulk-suggestion';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import { useDataStore } from '../../stores/data/data-state';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { requestNewTask, requestTaskCommand } from '../actions/task-requests';
import { parseTime, toIsoTime } from '../model/task-dates';
import { splitTaskText } from '../model/task-text';
import { keepItems, type StagedOp, type TargetingOp } from './staged-ops';

export interface BulkOutcome {
  succeeded: number;
  /** One message for each item that failed. */
  failures: string[];
  /** How many items an undo has left as they are, since they were changed in between. */
  kept: number;
  /** Undoes the items that succeeded. */
  revert?: () => Promise<BulkOutcome>;
}

interface Undo {
  kind: StagedOp['kind'];
  /** The task as the item has left it. */
  after: TodoTask;
  command: TaskCommand;
}

type ItemResult = { failure: string } | { isKept: true } | { undo?: Undo };

function resultOf(answer: IpcResponse<TodoTask>, undoOf?: (task: TodoTask) => Undo | undefined): ItemResult {
  return answer.ok ? { undo: undoOf?.(answer.data) } : { failure: answer.error.message };
}

/** What each kind of op does to a task. */
const FIELDS = {
  create: ['title', 'description', 'projectId', 'labelIds', 'scheduledAt', 'status'],
  schedule: ['scheduledAt', 'scheduledAtSource'],
  addToProject: ['projectId'],
  archive: ['status', 'sessionId'],
  delete: ['status', 'sessionId'],
} as const satisfies Record<StagedOp['kind'], (keyof TodoTask)[]>;

const findTask = (id: string) => useDataStore.getState().tasks.find((task) => task.id === id);

function stillStands({ kind, after }: Undo): boolean {
  const [now, then] = [findTask(after.id) ?? after, after].map((task) =>
    JSON.stringify(pick(task, FIELDS[kind])),
  );
  return now === then;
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
  const { id } = before;
  if (kind === 'schedule') return { action: 'update', id, ...pick(before, FIELDS.schedule) };
  if (kind === 'addToProject') return { action: 'update', id, ...pick(before, FIELDS.addToProject) };
  return { action: 'restore', id, ...pick(before, FIELDS[kind]) };
}

async function createItem(
  { title, projectId, labelIds, scheduledAt }: BulkNewTask,
  workspaceId: string | undefined,
): Promise<ItemResult> {
  const text = splitTaskText(title);
  if (!text) return { failure: 'Cannot create a task without a title' };
  const placement = { workspaceId, projectId, labelIds, ...suggestedTime(scheduledAt) };
  const answer = await requestNewTask({ ...text, ...placement });
  return resultOf(answer, (after) => ({
    kind: 'create',
    after,
    command: { action: 'dismiss', id: after.id },
  }));
}

async function changeItem(op: TargetingOp, id: string, listed: TodoTask | undefined): Promise<ItemResult> {
  const command = commandFor(op, id);
  if (!command) return { failure: 'Missing parameters for bulk op' };
  const before = findTask(id) ?? listed;
  return resultOf(
    await requestTaskCommand(command),
    (after) => before && { kind: op.kind, after, command: undoFor(op, before) },
  );
}

async function undoItem(undo: Undo): Promise<ItemResult> {
  return stillStands(undo) ? resultOf(await requestTaskCommand(undo.command)) : { isKept: true };
}

/** One after another; a failed item does not stop the rest. */
async function runItems(items: readonly (() => Promise<ItemResult>)[]): Promise<BulkOutcome> {
  const failures: string[] = [];
  const undos: Undo[] = [];
  let kept = 0;
  for (const item of items) {
    const result = await item();
    if ('failure' in result) failures.push(result.failure);
    else if ('isKept' in result) kept++;
    else if (result.undo) undos.push(result.undo);
  }
  // The last first: a plan may name a task twice.
  const revert = () => runItems(undos.toReversed().map((undo) => () => undoItem(undo)));
  const succeeded = items.length - failures.length - kept;
  return { succeeded, failures, kept, ...(undos.length > 0 && { revert }) };
}

/**
 * `tasks` are those that an undo can put back. It takes back what was done here, field by field, where it still stands. What
 * failed is answered as `unapplied`, to be tried again.
 */
export async function applyBulkOpGroup(
  ops: readonly StagedOp[],
  tasks: readonly TodoTask[],
): Promise<BulkOutcome & { unapplied: StagedOp[] }> {
  // The user may go on to another one before the last item.
  const workspaceId = getWorkspaceId() ?? undefined;
  const listed = new Map(tasks.map((task) => [task.id, task]));
  const failed = new Set<string>();
  const item = (id: string, run: () => Promise<ItemResult>) => async () => {
    const result = await run();
    if ('failure' in result) failed.add(id);
    return result;
  };
  const outcome = await runItems(
    ops.flatMap((op) =>
      op.kind === 'create'
        ? op.newTasks.map((task) => item(task.clientId, () => createItem(task, workspaceId)))
        : op.taskIds.map((id) => item(id, () => changeItem(op, id, listed.get(id)))),
    ),
  );
  return { ...outcome, unapplied: keepItems(ops, failed) };
}
