/*
 * Builds the task services over one shared `deps` object, then gives the session manager the
 * callbacks by which chats reach tasks. The dependency runs both ways: the runner and the service
 * take the manager when they are constructed, and the manager learns of them through `connect`,
 * which therefore has to come after both.
 */
import { describeTask } from '../../tasks/describe-task';
import { TaskSweepSummaryStore } from '../../tasks/sweep-summary-store';
import { createTaskApi } from '../../tasks/task-api';
import { TaskRunner } from '../../tasks/task-runner';
import { TasksService } from '../../tasks/tasks-service';
import { createUserUpdateRecorder } from '../../tasks/user-update-recorder';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

/** Built whether or not the tasks gate is on: the gate is read at each request. */
export function createTaskServices({
  backendFetch,
  sessionManager,
  broadcastInvalidation,
  lifecycle,
}: Pick<
  CoreServices & SessionGroup,
  'backendFetch' | 'sessionManager' | 'broadcastInvalidation' | 'lifecycle'
>) {
  // One `taskApi` serves the runner, the service and the callbacks, and goes out with the return
  // value for groups built later.
  const deps = { taskApi: createTaskApi(backendFetch), sessionManager, broadcastInvalidation };
  const taskRunner = new TaskRunner(deps);
  const sweepSummaries = new TaskSweepSummaryStore();
  const tasksService = new TasksService({ ...deps, taskRunner, sweepSummaries });
  sessionManager.connect({
    tasksService,
    describeTask: (workspaceId, taskId) => describeTask(deps, workspaceId, taskId),
    appendTaskUserUpdate: createUserUpdateRecorder(deps),
    // This and the next callback use the same runner that `tasksService` holds, not a second one.
    renameTask: (taskId, name) => taskRunner.renameWithChat(taskId, name),
    reopenTaskWithChat: (thread) => taskRunner.reopenWithChat(thread),
  });
  lifecycle.add({ name: 'tasks', start: () => tasksService.start(), stop: () => tasksService.stop() });
  return { taskApi: deps.taskApi, taskRunner, sweepSummaries, tasksService };
}
