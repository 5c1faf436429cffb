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

const TASKS_LIST_PAGE_SIZE = 200;
/** A backend may answer with smaller pages than it was asked for, but with none smaller than its default. */
const SMALLEST_FULL_PAGE = 50;
const PAGES_AT_ONCE = 5;

const createParams = newTaskSchema.omit({ workspaceId: true, sourceId: true });

export function createTasksHandler(deps: TaskResourceDeps): ResourceHandlers<TasksResource> {
  const { taskApi, taskRunner, broadcastInvalidation, workspaceContextController: windows } = deps;

  /** The whole list is fetched again after every change, so a long one is read several pages at a time. */
  async function listAll(workspaceId: string, filters: TaskFilters): Promise<TodoTask[]> {
    const fetchPage = (limit: number, offset: number) =>
      dataOrThrow(taskApi.listTasks(workspaceId, { limit, offset }, filters), 'tasks list failed');
    const first = await fetchPage(TASKS_LIST_PAGE_SIZE, 0);
    const size = Math.max(first.length, SMALLEST_FULL_PAGE);
    const pages = [first];
    while (pages.every((page) => page.length === size)) {
      const offsets = Array.from({ length: PAGES_AT_ONCE }, (_, index) => (pages.length + index) * size);
      pages.push(...(await Promise.all(offsets.map((offset) => fetchPage(size, offset)))));
    }
    // By id: a task created between two pages pushes one that was read already onto the next page.
    return [...new Map(pages.flat().map((task) => [task.id, task])).values()];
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
