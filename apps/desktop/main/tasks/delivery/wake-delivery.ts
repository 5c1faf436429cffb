import type { SessionWake } from '@ostral/core/tasks/session-wake';
import type { TaskDeps } from '../task-deps';
import type { Delivery } from './delivery-queue';

/** Puts an awaited reply, or the end of the wait, into its session as a row that wakes the agent. */
export function wakeDelivery({ taskApi, sessionManager }: TaskDeps): Delivery<SessionWake> {
  return {
    name: 'session wake',
    pluralName: 'session wakes',
    invalidates: ['tasks', 'scheduledDispatches', 'awaitedReplies'],
    listDue: taskApi.listDueSessionWakes,
    identify: ({ id, sessionId }) => ({ wakeId: id, sessionId }),
    deliver: ({ sessionId, cardId, actionKind, outcome, body }) =>
      sessionManager.dispatchAwaitedReplyResolution({
        sessionId,
        cardId,
        actionKind,
        outcome,
        body: body ?? undefined,
      }),
    markDispatched: taskApi.markSessionWakeDispatched,
    markFailed: taskApi.markSessionWakeFailed,
  };
}
