import { fail } from '@ostral/contract/envelope';
import type { TasksResource } from '@ostral/contract/resources/tasks';
import type { TodoTask } from '@ostral/core/tasks/task';
import { type TaskCommand, taskCommandSchema } from '@ostral/core/tasks/task-command';
import { newTaskSchema, type TaskFilters, taskFiltersSchema } from '@ostral/core/tasks/task-input';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { resolveResourceWorkspaceId } from '../../ipc/resource-workspace';
import { dataOrThrow } from '../backend-answer';
import { gated, gatedList } from './gate';
import type { TaskResourceDeps } from './resource-deps';

const TASKS_LIST_PAGE_SIZE = 50;

const createParams = newTaskSchema.omit({ workspaceId: true, sourceId: true });

export function createTasksHandler(deps: TaskResourceDeps): ResourceHandlers<TasksResource> {
  const { taskApi, taskRunner, broadcastInvalidation, workspaceContextController: windows } = deps;

  async function listAll(workspaceId: string, filters: TaskFilters): Promise<TodoTask[]> {
    // By id: a task created between two pages pushes one that was read already onto the next page.
    const tasks = new Map<string, TodoTask>();
    for (let offset = 0; ; offset += TASKS_LIST_PAGE_SIZE) {
      const request = taskApi.listTasks(workspaceId, { limit: TASKS_LIST_PAGE_SIZE, offset }, filters);
      const page = await dataOrThrow(request, 'tasks list failed');
      for (const task of page) tasks.set(task.id, task);
      if (page.length < TASKS_LIST_PAGE_SIZE) return [...tasks.values()];
    }
  }

  function carryOut(command: TaskCommand): Promise<TasksResource['run']['result']> {
    switch (command.action) {
      case 'accept':
        return taskRunner.accept(command.id);
      case 'start':
        return taskRunner.start(command.id, command.instruction);
      case 'retry':
        return taskRunner.retry(command.id, command.instruction);
      case 'dismiss':
        return taskRunner.finish(command.id, 'canceled');
      case 'complete':
        return taskRunner.finish(command.id, 'done');
      case 'restore': {
        const { id, status, sessionId = null } = command;
        return status ? taskRunner.undoFinish(id, { status, sessionId }) : taskRunner.reopen(id);
      }
      case 'update': {
        const { action: _action, id, ...patch } = command;
        return dataOrThrow(taskApi.patchTask(id, patch), 'tasks patch failed');
      }
    }
  }

  return {
    list: gatedList(async (params) => {
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to load tasks', 'unavailable', () =>
        listAll(workspaceId, taskFiltersSchema.parse(params)),
      );
    }),

    create: gated(async (params) => {
      const workspaceId = resolveResourceWorkspaceId(params, windows);
      return answer('Failed to create task', 'retry', async () => {
        const input = { ...createParams.parse(params), workspaceId };
        const created = await dataOrThrow(taskApi.createTask(input), 'tasks create failed');
        const task = await taskRunner.startOptimisticTaskRunForItem(created);
        broadcastInvalidation('tasks');
        return task;
      });
    }),

    run: gated(async (params) => {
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
