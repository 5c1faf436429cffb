/*
 * Lists and creates tasks and carries out commands on existing ones. Listing and creating go to
 * the backend through `taskApi`, while `carryOut` hands every command to the task runner. A new
 * task also passes through the runner before it is returned. Both changing operations broadcast
 * 'tasks' once their work has succeeded.
 */
import { fail } from '@ostral/contract/envelope';
import type { TasksResource } from '@ostral/contract/resources/tasks';
import { type TaskCommand, taskCommandSchema } from '@ostral/core/tasks/task-command';
import { newTaskSchema, taskFiltersSchema } from '@ostral/core/tasks/task-input';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { resolveResourceWorkspaceId } from '../../ipc/resource-workspace';
import { dataOrThrow } from '../backend-answer';
import { listTasks } from '../list-tasks';
import { gated, gatedList } from './gate';
import type { TaskResourceDeps } from './resource-deps';

/**
 * A caller cannot set these two: the workspace is resolved separately and added by the create
 * handler.
 */
const createParams = newTaskSchema.omit({ workspaceId: true, sourceId: true });

export function createTasksHandler(deps: TaskResourceDeps): ResourceHandlers<TasksResource> {
  const { taskApi, taskRunner, broadcastInvalidation, workspaceContextController: windows } = deps;

  function carryOut(command: TaskCommand): Promise<TasksResource['run']['result']> {
    switch (command.action) {
      case 'accept':
        return taskRunner.accept(command.id);
      case 'start':
        return taskRunner.start(command.id, command.instruction);
      case 'retry':
        return taskRunner.retry(command.id, command.instruction);
      case 'dismiss':
        // Dismissing and completing share one path and differ only in the final status.
        return taskRunner.finish(command.id, 'canceled');
      case 'complete':
        return taskRunner.finish(command.id, 'done');
      case 'restore': {
        const { id, status, sessionId = null } = command;
        return status ? taskRunner.undoFinish(id, { status, sessionId }) : taskRunner.reopen(id);
      }
      case 'update': {
        // What is left after taking out `action` and `id` is the patch, so neither is sent as a
        // field to change.
        const { action: _action, id, ...patch } = command;
        // Only `update` returns a raw backend answer, so it is unwrapped here to match the other
        // cases.
        return dataOrThrow(taskRunner.update(id, patch), 'tasks patch failed');
      }
    }
  }

  return {
    list: gatedList(async (params) => {
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to load tasks', 'unavailable', () =>
        listTasks(taskApi, workspaceId, taskFiltersSchema.parse(params)),
      );
    }),

    create: gated(async (params) => {
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to create task', 'retry', async () => {
        // The resolved workspace is spread last, so it wins over anything parsed.
        const input = { ...createParams.parse(params), workspaceId };
        const created = await dataOrThrow(taskApi.createTask(input), 'tasks create failed');
        // The caller gets the task as the runner returns it, not the row that was first created.
        const task = await taskRunner.startOptimisticTaskRunForItem(created);
        broadcastInvalidation('tasks');
        return task;
      });
    }),

    run: gated(async (params) => {
      // Failed parsing leaves `data` undefined, which is answered as 'input_invalid' before the
      // runner is involved.
      const command = taskCommandSchema.safeParse(params).data;
      if (!command) return fail('input_invalid', 'Invalid task command');
      return answer('Failed to update task', 'retry', async () => {
        const result = await carryOut(command);
        broadcastInvalidation('tasks');
        return result;
      });
    }),
  };
}
