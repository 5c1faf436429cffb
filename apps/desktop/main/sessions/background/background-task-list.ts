import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import { TASK_CUT_SHORT_NOTICE } from '@ostral/shared/sessions/transcript/interruption';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { emitOstralNotice } from '../turn/transcript-rows';

type Context = Pick<SessionContext, 'events' | 'services'>;

/** The user who leaves the agent to a long command wants the computer to stay awake for it, as for a turn. */
export function upsertBackgroundTask(
  { events, services }: Context,
  session: SessionInstance,
  task: BackgroundTask,
): void {
  const known = session.backgroundTasks.find(({ toolUseId }) => toolUseId === task.toolUseId);
  if (known) Object.assign(known, withoutUndefined(task));
  else {
    session.backgroundTasks.push({ ...task });
    services.power.onSessionStarted();
  }
  session.backgroundTaskIdsByToolUseId.set(task.toolUseId, task.id);
  events.sendUpdate(session, { kind: 'background_task_upserted', task });
}

/** Progress goes to the windows only; the stored task stays as it was. */
export function updateBackgroundTaskProgress(
  { events }: Context,
  session: SessionInstance,
  toolUseId: string,
  elapsedSeconds: number,
): void {
  const task = session.backgroundTasks.find((candidate) => candidate.toolUseId === toolUseId);
  // Windows merge this into their copy, so it has to carry the task's real type and start time.
  if (task)
    events.sendUpdate(session, { kind: 'background_task_upserted', task: { ...task, elapsedSeconds } });
}

export function removeBackgroundTaskById(
  { events, services }: Context,
  session: SessionInstance,
  taskId: string,
): void {
  const { left = [], ended = [] } = Object.groupBy(session.backgroundTasks, ({ id }) =>
    id === taskId ? 'ended' : 'left',
  );
  session.backgroundTasks = left;
  for (const _task of ended) services.power.onSessionStopped();
  for (const [toolUseId, id] of session.backgroundTaskIdsByToolUseId) {
    if (id === taskId) session.backgroundTaskIdsByToolUseId.delete(toolUseId);
  }
  events.sendUpdate(session, { kind: 'background_task_removed', taskId });
}

export function removeBackgroundTaskByToolUseId(
  context: Context,
  session: SessionInstance,
  toolUseId: string,
): void {
  const taskId = session.backgroundTaskIdsByToolUseId.get(toolUseId);
  if (taskId !== undefined) removeBackgroundTaskById(context, session, taskId);
}

/** Once the engine's process is gone, its background work can be neither followed nor stopped. */
export function removeLostBackgroundTasks(context: SessionContext, session: SessionInstance): void {
  // The agent has promised to tell of a command's outcome, and would say no more before the next message.
  const isAwaited = session.backgroundTasks.some(({ type }) => type === 'shell');
  for (const { id } of session.backgroundTasks) removeBackgroundTaskById(context, session, id);
  session.backgroundShellCommands.clear();
  if (isAwaited && context.sessions.has(session.id))
    emitOstralNotice(context, session, TASK_CUT_SHORT_NOTICE);
}
