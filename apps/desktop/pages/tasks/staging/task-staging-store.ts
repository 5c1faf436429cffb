/*
 * Keeps the agent's staged proposals, one slot per workspace, and edits them before they are
 * applied. Reads and edits that name no workspace go to the shown one, so they find nothing while
 * none is shown. Edits pass through `change`, which merges a partial update into the current
 * staging and ends it when its last op goes; starting and clearing write the slot directly.
 * Updates build new objects instead of altering old ones, which lets the row hook compare by
 * reference.
 */
import type { BulkOp } from '@ostral/core/tasks/bulk-suggestion';
import { create } from 'zustand';
import { useShallow } from 'zustand/shallow';
import {
  hasTarget,
  holdsTask,
  type OpTarget,
  type StagedNewTask,
  type StagedOp,
  stageOps,
  strongestOpFor,
} from './staged-ops';

export interface StagedSuggestion {
  title: string;
  subtitle: string;
  isMultiOp: boolean;
}

export interface TaskStaging {
  suggestion: StagedSuggestion;
  /** Empty unless the status is "ready". */
  ops: StagedOp[];
  focusedOpIndex: number;
  status: 'thinking' | 'ready' | 'error';
  errorMessage?: string;
}

interface StagingState {
  /** By workspace, the agent's one proposal that the user is reviewing in this window. */
  stagings: Readonly<Record<string, TaskStaging | null>>;
  /** The workspace whose proposal is on the screen, which it is only beside the agent. */
  shownIn: string | null;
}

export const useTaskStagingStore = create<StagingState>(() => ({ stagings: {}, shownIn: null }));

const shownStaging = ({ stagings, shownIn }: StagingState) => (shownIn && stagings[shownIn]) || null;

export const useTaskStaging = () => useTaskStagingStore(shownStaging);

export function getStaging(workspaceId = useTaskStagingStore.getState().shownIn): TaskStaging | null {
  return (workspaceId && useTaskStagingStore.getState().stagings[workspaceId]) || null;
}

const setStaging = (workspaceId: string, staging: TaskStaging | null): void =>
  useTaskStagingStore.setState(({ stagings }) => ({ stagings: { ...stagings, [workspaceId]: staging } }));

/**
 * An undefined result leaves the store alone. Only an update that carries an empty `ops` ends the
 * staging: an error set while thinking carries no `ops`, so it survives although the list is
 * empty.
 */
function change(
  changesOf: (staging: TaskStaging) => Partial<TaskStaging> | undefined,
  workspaceId = useTaskStagingStore.getState().shownIn,
): void {
  const staging = getStaging(workspaceId);
  const changes = staging && changesOf(staging);
  if (workspaceId && changes)
    setStaging(workspaceId, changes.ops?.length === 0 ? null : { ...staging, ...changes });
}

function changeOp(opIndex: number, changed: (op: StagedOp) => StagedOp): void {
  // The check comes first because `with` throws a RangeError for an index outside the list.
  change(({ ops }) => ops[opIndex] && { ops: ops.with(opIndex, changed(ops[opIndex])) });
}

function changeNewTasks(opIndex: number, changed: (tasks: StagedNewTask[]) => StagedNewTask[]): void {
  changeOp(opIndex, (op) => (op.kind === 'create' ? { ...op, newTasks: changed(op.newTasks) } : op));
}

const withTask = (op: StagedOp, taskId: string): StagedOp =>
  op.kind === 'create' ? op : { ...op, taskIds: [...op.taskIds, taskId] };

const withoutTask = (op: StagedOp, taskId: string): StagedOp =>
  op.kind === 'create' ? op : { ...op, taskIds: op.taskIds.filter((id) => id !== taskId) };

/**
 * Keeps the focus on the same op where it can. Of three ops with the last focused (2), removing op
 * 0 gives min(1, 1) = 1, the same op; removing op 2 gives min(2, 1) = 1, the new last one.
 */
function removeOp(opIndex: number): void {
  change(({ ops, focusedOpIndex: focus }) => ({
    ops: ops.toSpliced(opIndex, 1),
    focusedOpIndex: Math.min(focus > opIndex ? focus - 1 : focus, ops.length - 2),
  }));
}

/**
 * Built anew from the target and the task ids, so an old `scheduledAt` does not linger beside a
 * new `clearSchedule`.
 */
function setOpTarget(opIndex: number, target: OpTarget): void {
  changeOp(opIndex, (op) => (op.kind === target.kind ? { ...target, taskIds: op.taskIds } : op));
}

function findHolder(taskId: string) {
  const ops = getStaging()?.ops ?? [];
  const op = ops.find((candidate) => holdsTask(candidate, taskId));
  return op && { op, index: ops.indexOf(op) };
}

/** Changes that name a missing op, or one of another kind, do nothing. Removing the last op ends the staging. */
export const taskStaging = {
  show: (workspaceId: string) => useTaskStagingStore.setState({ shownIn: workspaceId }),

  hide: () => useTaskStagingStore.setState({ shownIn: null }),

  clearStaging(): void {
    const { shownIn } = useTaskStagingStore.getState();
    if (shownIn) setStaging(shownIn, null);
  },

  startFromPlan: (workspaceId: string, suggestion: StagedSuggestion, ops: readonly BulkOp[]) =>
    setStaging(workspaceId, { suggestion, ops: stageOps(ops), focusedOpIndex: 0, status: 'ready' }),

  startThinking: (workspaceId: string, title: string) =>
    setStaging(workspaceId, {
      suggestion: { title, subtitle: '', isMultiOp: false },
      ops: [],
      focusedOpIndex: 0,
      status: 'thinking',
    }),

  // Does nothing where the staging has been cleared meanwhile, so a late error cannot bring it
  // back.
  setThinkingError: (workspaceId: string, errorMessage: string) =>
    change(() => ({ status: 'error', errorMessage }), workspaceId),

  appendOps: (workspaceId: string, added: readonly BulkOp[]) =>
    change(({ suggestion, ops }) => {
      // Appending one op to a single-op plan gives count 2, the title "2 changes staged" and focus
      // min(1, 1) = 1, the first op added. With nothing added the focus goes to the last op, as
      // `ops.length` would be past the end.
      const count = ops.length + added.length;
      const becomesMultiOp = count > 1 && !suggestion.isMultiOp;
      return {
        suggestion: becomesMultiOp
          ? { ...suggestion, title: `${count} changes staged`, subtitle: '', isMultiOp: true }
          : suggestion,
        ops: [...ops, ...stageOps(added)],
        focusedOpIndex: Math.min(ops.length, count - 1),
        status: 'ready',
      };
    }, workspaceId),

  /** Joins the plan under review, or begins one. */
  addOps(workspaceId: string, suggestion: StagedSuggestion, ops: readonly BulkOp[]): void {
    // A staging that is still thinking or has failed is replaced, not joined.
    if (getStaging(workspaceId)?.status === 'ready') taskStaging.appendOps(workspaceId, ops);
    else taskStaging.startFromPlan(workspaceId, suggestion, ops);
  },

  setFocusedOp: (opIndex: number) =>
    change(({ ops, focusedOpIndex }) =>
      ops[opIndex] && opIndex !== focusedOpIndex ? { focusedOpIndex: opIndex } : undefined,
    ),

  removeOpGroup: (opIndices: readonly number[]) =>
    change(({ ops, focusedOpIndex }) => {
      // Filtered in one pass over the old list, so dropping one index does not shift the others.
      const kept = ops.filter((_, index) => !opIndices.includes(index));
      return { ops: kept, focusedOpIndex: Math.min(focusedOpIndex, kept.length - 1) };
    }),

  setOpTarget,

  updateOpNewTaskTitle: (opIndex: number, clientId: string, title: string) =>
    changeNewTasks(opIndex, (tasks) =>
      tasks.map((task) => (task.clientId === clientId ? { ...task, title } : task)),
    ),

  removeOpNewTask: (opIndex: number, clientId: string) =>
    changeNewTasks(opIndex, (tasks) => tasks.filter((task) => task.clientId !== clientId)),

  /** Takes the task out of the first op that holds it, or else adds it to the focused one. */
  toggleTask(taskId: string): void {
    const holder = findHolder(taskId);
    // With no staging, index 0 finds no op and nothing happens. A focused create op takes no task
    // ids and stays as it is.
    if (!holder) changeOp(getStaging()?.focusedOpIndex ?? 0, (op) => withTask(op, taskId));
    else if (holder.op.taskIds.length === 1) removeOp(holder.index);
    else changeOp(holder.index, (op) => withoutTask(op, taskId));
  },

  /** Gives one task another time or project than the rest of its op. */
  setRowOpTarget(taskId: string, target: OpTarget): void {
    const ops = getStaging()?.ops ?? [];
    // Only an op of the target's kind counts: a new project for a task leaves its staged schedule
    // alone.
    const from = ops.findIndex((op) => op.kind === target.kind && holdsTask(op, taskId));
    const source = ops[from];
    if (!source || source.kind === 'create' || hasTarget(source, target)) return;
    // Taking out the only task would leave an empty op, so the op itself is retargeted.
    if (source.taskIds.length === 1) {
      setOpTarget(from, target);
      return;
    }
    const rest = ops.with(from, withoutTask(source, taskId));
    // From p with a, b and c, sending a to q appends an op for q and focuses it at index 1;
    // sending b there next finds that op and joins it. When no op has the target, `to` is -1 and
    // `joined` is undefined.
    const to = rest.findIndex((op) => hasTarget(op, target));
    const joined = rest[to];
    change(() =>
      joined
        ? { ops: rest.with(to, withTask(joined, taskId)), focusedOpIndex: to }
        : { ops: [...rest, { ...target, taskIds: [taskId] }], focusedOpIndex: rest.length },
    );
  },
};

/** What a task's row shows of the staging. The row is drawn again only when its own answer changes. */
export function useRowStaging(taskId: string) {
  // The selector builds a new object on each call, so without the shallow comparison its answer
  // would count as changed each time.
  return useTaskStagingStore(
    useShallow((state) => {
      const staging = shownStaging(state);
      const ops = staging?.ops ?? [];
      const focusedKind = ops[staging?.focusedOpIndex ?? 0]?.kind;
      return {
        isSelecting: staging?.status === 'ready',
        stagedOp: strongestOpFor(ops, taskId),
        isInFocusedKind: ops.some((op) => op.kind === focusedKind && holdsTask(op, taskId)),
      };
    }),
  );
}
