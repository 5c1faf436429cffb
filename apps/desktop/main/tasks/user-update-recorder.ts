import { isoTimeForAgent } from '@ostral/core/text/time-for-agent';
import { mainLog } from '@ostral/shared/logging/logger';
import type { SessionServices } from '../sessions/session-services';
import { dataOrThrow } from './backend-answer';
import type { TaskDeps } from './task-deps';
import { appendTaskDescriptionUserUpdate } from './user-updates-block';

type AppendTaskUserUpdate = NonNullable<SessionServices['appendTaskUserUpdate']>;

/** Copies what the user writes in a task's session into the task's description. It never rejects. */
export function createUserUpdateRecorder({ taskApi, broadcastInvalidation }: TaskDeps): AppendTaskUserUpdate {
  const append: AppendTaskUserUpdate = async ({ taskId, sessionId, messageId, message, nowMs }) => {
    const task = await dataOrThrow(taskApi.fetchTask(taskId), 'Failed to fetch task', { withBody: true });
    const description = appendTaskDescriptionUserUpdate(task.description, {
      // Only agents read it, to whom a "tomorrow" counts from then.
      createdAt: isoTimeForAgent(new Date(nowMs).toISOString()),
      sessionId,
      messageId,
      text: message,
    });
    if (description === undefined) return;
    await dataOrThrow(taskApi.patchTask(taskId, { description }), 'Failed to update task', {
      withBody: true,
    });
    broadcastInvalidation('tasks');
    broadcastInvalidation('taskListItems');
  };

  // The appends of a task take turns: each rewrites the whole description, and would drop the other's line.
  const lastAppends = new Map<string, Promise<void>>();
  return async (update) => {
    const { taskId, sessionId } = update;
    const done = Promise.resolve(lastAppends.get(taskId))
      .then(() => append(update))
      .catch((error: unknown) =>
        mainLog.warn(
          `Failed to append task user update for task ${taskId} from session ${sessionId}:`,
          error,
        ),
      );
    lastAppends.set(taskId, done);
    await done;
    if (lastAppends.get(taskId) === done) lastAppends.delete(taskId);
  };
}
