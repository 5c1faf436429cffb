/*
 * Sends what the user does to a task as a request to the main process and tells of a failure in a
 * toast. The task commands go through `run`, which resolves to the changed task or to undefined,
 * so callers test the result instead of catching. The stores are read with `getState` at the
 * moment they are needed, and nothing here subscribes to them. Label writes wait for one another
 * in a shared promise chain, while a project change moves the task in the order first and takes
 * that back if the request fails.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import { normalizeTaskTitle } from '@ostral/core/tasks/task-input';
import { isAgentActive } from '@ostral/core/transcript/agent-state';
import { navigateToSession } from '../../routes/navigation';
import { useDataStore } from '../../stores/data/data-state';
import { mutateResource } from '../../stores/data/data-store';
import { useSessionStore } from '../../stores/session/session-state';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { appToast } from '../../ui/app-toast';
import { matchProjectForText } from '../model/match-project';
import { endOfDay, toIsoTime } from '../model/task-dates';
import { taskOrderOf } from '../model/task-order';
import { splitTaskText } from '../model/task-text';
import { dataOrToast, requestNewTask, requestTaskCommand, type TaskInput } from './task-requests';

/**
 * `failure` becomes the title of the toast, above the message that the error itself carries.
 */
const run = (command: TaskCommand, failure: string) => dataOrToast(requestTaskCommand(command), failure);

async function add(
  text: string,
  placement: Pick<TaskInput, 'projectId' | 'scheduledAt'> = {},
  notes?: string,
) {
  // When the split gives nothing, no request goes out and no toast shows. `placement` is spread
  // last, so its fields win over fields of the same name in `parts`.
  const parts = splitTaskText(text, notes);
  return parts && dataOrToast(requestNewTask({ ...parts, ...placement }), 'Could not add task');
}

const setProject = (id: string, projectId: string | null) =>
  run({ action: 'update', id, projectId }, 'Could not update project');

/** For the user who marks a task done: what ends with it, and what does not. */
function describeEnd({ id, sessionId }: TodoTask): string {
  // A task whose session is not in the store counts as idle, with nothing in the background.
  const { sessionState = 'idle', backgroundTasks = [] } =
    useSessionStore.getState().sessions.get(sessionId ?? '')?.runtime ?? {};
  // A background task of type 'agent' counts as work even while the session is idle. Idle with one
  // such task gives "Its agent has stopped. What ran in the background has stopped"; idle with one
  // of another type gives only "What it runs in the background goes on".
  const isAtWork = isAgentActive(sessionState) || backgroundTasks.some(({ type }) => type === 'agent');
  const inBackground = isAtWork
    ? 'What ran in the background has stopped'
    : 'What it runs in the background goes on';
  // Parts that do not apply are false and drop out. If none applies the text is empty, and
  // `markDone` then shows no toast.
  return [
    isAtWork && 'Its agent has stopped',
    backgroundTasks.length > 0 && inBackground,
    useDataStore.getState().scheduledDispatches.some(({ taskId }) => taskId === id) &&
      'It will not be followed up',
  ]
    .filter(Boolean)
    .join('. ');
}

const complete = (id: string) => run({ action: 'complete', id }, 'Could not mark task done');

/** For the list, where the task's chat stays as it is, with what it has drafted. */
async function markDone(id: string): Promise<void> {
  // Read before the request, because the answer changes the task in the store, while the text and
  // the undo need its earlier status and session.
  const before = useDataStore.getState().tasks.find((task) => task.id === id);
  const description = before && describeEnd(before);
  const done = await complete(id);
  // A task that the store does not hold is completed as well, but without a toast and so without
  // an undo.
  if (done && description) {
    const { status, sessionId } = before;
    const undo = () => void run({ action: 'restore', id, status, sessionId }, 'Could not restore task');
    appToast('Task done', { description, action: { label: 'Undo', onClick: undo } });
  }
}

/**
 * The end of the queue of label writes, one queue for all tasks. It starts resolved, so the first
 * write has nothing to wait for.
 */
let lastLabelWrite: Promise<unknown> = Promise.resolve();

/** What the screens do to a task. Each answers the result, or nothing after telling the user why it failed. */
export const taskActions = {
  add,
  /** Guesses the project from the text. */
  quickAdd: (text: string, scheduledAt?: string) =>
    add(text, { scheduledAt, projectId: matchProjectForText(text, useDataStore.getState().projects)?.id }),
  rename: (id: string, title: string) =>
    run({ action: 'update', id, title: normalizeTaskTitle(title) }, 'Could not rename task'),
  accept: (id: string) => run({ action: 'accept', id }, 'Could not accept task'),
  dismiss: (id: string) => run({ action: 'dismiss', id }, 'Could not dismiss task'),
  complete,
  markDone,
  restore: (id: string) => run({ action: 'restore', id }, 'Could not restore task'),
  start: (id: string, instruction?: string) =>
    run({ action: 'start', id, instruction }, 'Could not start task'),
  rerun: (id: string, instruction?: string) =>
    run({ action: 'retry', id, instruction }, 'Could not rerun task'),
  /** The day alone counts, which is all that the list shows of a date. */
  setSchedule: (id: string, time: number | null) =>
    run(
      { action: 'update', id, scheduledAt: time === null ? null : toIsoTime(endOfDay(time)) },
      'Could not update due date',
    ),
  setProject,

  /** Moves the task to the top of the project, or out of it when it is there already. */
  async toggleProject({ id, projectId: current }: TodoTask, chosen: string): Promise<void> {
    const next = chosen === current ? null : chosen;
    // The order changes before the answer, so the move shows at once. The function that comes back
    // reverses it, and runs when `setProject` resolves to undefined.
    const undo = taskOrderOf(getWorkspaceId()).moveTaskToProjectTop(id, current, next);
    if (!(await setProject(id, next))) undo();
  },

  /** In turn, because each write replaces the labels that the one before it has left. */
  toggleLabel(task: TodoTask, labelId: string) {
    // The labels are read inside the callback, after the write before has been answered. With [a],
    // toggling b and then c quickly sends [a, b] and then [a, b, c]; read at the time of the
    // click, the second would send [a, c] and lose b. A failed request resolves to undefined, so
    // it does not block the writes behind it.
    const write = lastLabelWrite.then(() => {
      const { id, labelIds: current } =
        useDataStore.getState().tasks.find((other) => other.id === task.id) ?? task;
      const labelIds = current.includes(labelId)
        ? current.filter((other) => other !== labelId)
        : [...current, labelId];
      return run({ action: 'update', id, labelIds }, 'Could not update labels');
    });
    lastLabelWrite = write;
    return write;
  },

  createLabel: (name: string) =>
    dataOrToast(mutateResource('taskLabels', 'create', { input: { name } }), 'Could not create label'),
  // Sends the exact time, unlike `setSchedule`, which moves the time to the end of its day.
  rescheduleContinuation: (id: string, time: number) =>
    dataOrToast(
      mutateResource('scheduledDispatches', 'update', { id, runAt: toIsoTime(time) }),
      'Could not reschedule the follow-up',
    ),
  cancelContinuation: (id: string) =>
    dataOrToast(
      mutateResource('scheduledDispatches', 'run', { action: 'cancel', id }),
      'Could not cancel the follow-up',
    ),
};

export function openTaskSession(task: TodoTask | undefined): void {
  if (task?.sessionId) navigateToSession(task.sessionId, { fromKind: 'home' });
}
