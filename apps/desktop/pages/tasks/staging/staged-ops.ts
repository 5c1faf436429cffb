import type { BulkNewTask, BulkOp } from '@ostral/core/tasks/bulk-suggestion';
import { endOfDay, toIsoTime } from '../model/task-dates';

/** `clientId` tells the rows apart while their titles are edited. */
export type StagedNewTask = BulkNewTask & { clientId: string };

export type TargetingOp = Exclude<BulkOp, { kind: 'create' }>;
export type StagedOp = TargetingOp | { kind: 'create'; newTasks: StagedNewTask[] };

/** Where an op sends its tasks. */
export type OpTarget =
  | { kind: 'addToProject'; projectId: string }
  | { kind: 'schedule'; scheduledAt: string }
  | { kind: 'schedule'; clearSchedule: true };

export interface OpGroup {
  kind: BulkOp['kind'];
  opIndices: number[];
}

export function stageOps(ops: readonly BulkOp[]): StagedOp[] {
  return ops.map((op) =>
    op.kind === 'create'
      ? { ...op, newTasks: op.newTasks.map((task) => ({ ...task, clientId: crypto.randomUUID() })) }
      : op,
  );
}

export function holdsTask(op: StagedOp, taskId: string): op is TargetingOp {
  return op.kind !== 'create' && op.taskIds.includes(taskId);
}

export function itemCount(op: BulkOp): number {
  return op.kind === 'create' ? op.newTasks.length : op.taskIds.length;
}

/** The ops with those of their items that `kept` has by task, or by the client id of a new one. */
export function keepItems(ops: readonly StagedOp[], kept: ReadonlySet<string>): StagedOp[] {
  return ops
    .map((op) =>
      op.kind === 'create'
        ? { ...op, newTasks: op.newTasks.filter(({ clientId }) => kept.has(clientId)) }
        : { ...op, taskIds: op.taskIds.filter((id) => kept.has(id)) },
    )
    .filter((op) => itemCount(op) > 0);
}

/** Whether applying the op would change nothing. */
export function isEmptyOp(op: StagedOp): boolean {
  if (op.kind === 'schedule' && !op.scheduledAt && !op.clearSchedule) return true;
  return itemCount(op) === 0 || (op.kind === 'addToProject' && !op.projectId);
}

export function hasTarget(op: StagedOp, target: OpTarget): boolean {
  if (target.kind === 'addToProject') return op.kind === 'addToProject' && op.projectId === target.projectId;
  if (op.kind !== 'schedule') return false;
  return 'clearSchedule' in target
    ? op.clearSchedule === true
    : !op.clearSchedule && op.scheduledAt === target.scheduledAt;
}

export function scheduleTarget(time: number | null): OpTarget {
  return time === null
    ? { kind: 'schedule', clearSchedule: true }
    : { kind: 'schedule', scheduledAt: toIsoTime(endOfDay(time)) };
}

/** In the order in which each kind first occurs. */
export function groupOpsByKind(ops: readonly StagedOp[]): OpGroup[] {
  return [...Map.groupBy(ops.entries(), ([, op]) => op.kind)].map(([kind, entries]) => ({
    kind,
    opIndices: entries.map(([index]) => index),
  }));
}

const BY_STRENGTH = ['delete', 'archive', 'schedule', 'addToProject'] as const;

/** Of the ops that hold a task, the one whose change its row shows. */
export function strongestOpFor(ops: readonly StagedOp[], taskId: string): TargetingOp | undefined {
  return ops
    .filter((op) => holdsTask(op, taskId))
    .sort((a, b) => BY_STRENGTH.indexOf(a.kind) - BY_STRENGTH.indexOf(b.kind))[0];
}
