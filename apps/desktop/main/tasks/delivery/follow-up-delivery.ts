import type { NewSessionCommand } from '@ostral/core/tasks/prepared-delivery';
import type { DueScheduledDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { getFeatureCapabilityEnabled } from '@ostral/shared/config/feature-gates';
import { mainLog } from '@ostral/shared/logging/logger';
import { dataOrThrow } from '../backend-answer';
import { toContextBlocks } from '../delivery-blocks';
import type { TaskDeps } from '../task-deps';
import { createTaskSession } from '../task-session';
import { AgentsAtWork } from './agents-at-work';
import type { Delivery } from './delivery-queue';

/** The session is not hidden, whatever the command says: the user did not start it and should see that it ran. */
async function createFollowUpSession(
  deps: TaskDeps,
  task: TodoTask,
  command: NewSessionCommand,
): Promise<string> {
  const { taskApi, sessionManager, broadcastInvalidation } = deps;
  const { taskId, status } = command.taskRuntimePatchAfterCreate;
  const sessionId = await createTaskSession(deps, task, { ...command, hidden: false });
  try {
    await dataOrThrow(
      taskApi.patchTaskRuntime(taskId, { status, sessionId }),
      'Failed to update task runtime',
    );
  } catch (failure) {
    await sessionManager.deleteSession(sessionId).catch((error: unknown) =>
      mainLog.warn('[tasks] failed to delete scheduled dispatch session after runtime patch failure', {
        sessionId,
        taskId,
        error,
      }),
    );
    throw failure;
  }
  broadcastInvalidation('tasks');
  return sessionId;
}

/**
 * What falls due while the user has put it away does not run by itself once it is back: months may have gone by. The task
 * then shows it, with this reason, as one that is to be sent or let be. To archive a chat only tidies the list of chats, and
 * its task goes on.
 */
async function whyPutAway(
  { taskApi, sessionManager }: TaskDeps,
  { task }: DueScheduledDispatch,
): Promise<string | undefined> {
  if (!getFeatureCapabilityEnabled('tasks.home')) return 'Tasks were switched off when it was due.';
  // It may have been finished while others, due at the same time, were delivered.
  const current = await taskApi.fetchTask(task.id);
  if (current.kind !== 'data') return undefined;
  if (isFinishedTask(current.data)) return 'The task was finished when it was due.';
  const { sessionId } = current.data;
  const hasLostChat = sessionId && !sessionManager.context.sessions.resolve(sessionId);
  return hasLostChat ? 'The chat of the task had been deleted.' : undefined;
}

/** Answers the id of the session that works on it. */
async function dispatchScheduledTask(
  deps: TaskDeps,
  { dispatch, task }: DueScheduledDispatch,
): Promise<string> {
  const prepared = await dataOrThrow(
    deps.taskApi.prepareScheduledDispatchDelivery(dispatch.id),
    'Failed to prepare scheduled dispatch delivery',
    { withBody: true },
  );
  const { session, humanText } = prepared.delivery;
  const sessionId =
    'sessionId' in session ? session.sessionId : await createFollowUpSession(deps, task, session);
  mainLog.info('[tasks] scheduled dispatch context rendered', {
    taskId: task.id,
    dispatchId: dispatch.id,
    sessionId,
    promptKind: prepared.prompt.kind,
    templateVersion: prepared.prompt.templateVersion,
  });
  const { blockedReason } = await deps.sessionManager.sendMessage(
    sessionId,
    humanText,
    undefined,
    undefined,
    {
      internalCaller: true,
      bypassPreconditions: true,
      unattended: true,
      modelContextBlocks: toContextBlocks(prepared),
    },
  );
  if (blockedReason) throw new Error(blockedReason);
  return sessionId;
}

/** Continues a task in its session with an unattended message. */
export function followUpDelivery(deps: TaskDeps): Delivery<DueScheduledDispatch> {
  const { taskApi, sessionManager } = deps;
  const agents = new AgentsAtWork(sessionManager.context);
  return {
    name: 'scheduled dispatch',
    pluralName: 'scheduled dispatches',
    invalidates: ['tasks', 'scheduledDispatches'],
    listDue: taskApi.listDueScheduledDispatches,
    // With its time: a follow-up that is moved before its mark got through is due anew.
    identify: ({ dispatch }) => ({ taskId: dispatch.taskId, dispatchId: dispatch.id, runAt: dispatch.runAt }),
    findObstacle: (due) => whyPutAway(deps, due),
    canDeliver: async ({ task }, answers) =>
      agents.hasRoomFor(task.sessionId) && (await sessionManager.canReachModel(task.sessionId, answers)),
    async deliver(due) {
      agents.add(await dispatchScheduledTask(deps, due));
    },
    markDispatched: ({ dispatch }) => taskApi.markScheduledDispatchDispatched(dispatch.id),
    markFailed: ({ dispatch }, message) => taskApi.markScheduledDispatchFailed(dispatch.id, message),
  };
}
