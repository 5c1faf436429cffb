import type { SessionWake } from '@ostral/core/tasks/session-wake';
import { isFinishedTask } from '@ostral/core/tasks/task';
import type { TaskDeps } from '../task-deps';
import { AgentsAtWork } from './agents-at-work';
import type { Delivery } from './delivery-queue';

/** Puts an awaited reply, or the end of the wait, into its session as a row that wakes the agent. */
export function wakeDelivery({ taskApi, sessionManager }: TaskDeps): Delivery<SessionWake> {
  /** One that cannot be fetched counts as open: a reminder too many is better than one that is lost. */
  async function isOfFinishedTask(sessionId: string): Promise<boolean> {
    const taskId = sessionManager.context.sessions.resolve(sessionId)?.todoTaskId;
    const task = taskId ? await taskApi.fetchTask(taskId).catch(() => undefined) : undefined;
    return task?.kind === 'data' && isFinishedTask(task.data);
  }

  const agents = new AgentsAtWork(sessionManager.context);
  return {
    name: 'session wake',
    pluralName: 'session wakes',
    invalidates: ['tasks', 'scheduledDispatches', 'awaitedReplies'],
    listDue: taskApi.listDueSessionWakes,
    identify: ({ id, sessionId }) => ({ wakeId: id, sessionId }),
    canDeliver: async ({ sessionId }, answers) =>
      agents.hasRoomFor(sessionId) && (await sessionManager.canReachModel(sessionId, answers)),
    async deliver({ sessionId, cardId, actionKind, outcome, body }) {
      await sessionManager.dispatchAwaitedReplyResolution({
        sessionId,
        cardId,
        actionKind,
        outcome,
        body: body ?? undefined,
        // A finished task needs no reminder of what nobody has answered.
        wakesAgent: outcome !== 'timeout' || !(await isOfFinishedTask(sessionId)),
      });
      agents.add(sessionId);
    },
    markDispatched: taskApi.markSessionWakeDispatched,
    markFailed: taskApi.markSessionWakeFailed,
  };
}
