import type { NewProject, ProjectPatch, TaskProject } from '@ostral/core/tasks/project';
import type { NewReviewItem } from '@ostral/core/tasks/review-item';
import type { NewScheduledDispatch, ScheduledDispatchPatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { NewTask, TaskFilters, TaskPatch } from '@ostral/core/tasks/task-input';
import { mainLog } from '@ostral/shared/logging/logger';
import type { BackendAnswer } from './backend-answer';
import type { TaskDeps } from './task-deps';
import type { TaskRunner } from './task-runner';
import { keepUserText } from './user-updates-block';

export type TaskServiceResult<Data> =
  { ok: true; data: Data } | { ok: false; message: string; code?: string };

export type TaskOrigin =
  { origin: 'heartbeat'; heartbeatSessionId: string } | { origin: 'user'; startWork: boolean };

interface Outcome {
  /** Completes "Failed to …". */
  action: string;
  /** Whether the message of a failed answer's body says more than its status. */
  explained?: boolean;
  invalidates?: readonly string[];
}

const FOLLOW_UP_RESOURCES = ['tasks', 'scheduledDispatches'];

const isEmpty = (patch: object) => Object.values(patch).every((value) => value === undefined);
const tasksAndMaybeProjects = (projectsChanged: boolean) =>
  projectsChanged ? ['tasks', 'projects'] : ['tasks'];

/**
 * What the agent can do with tasks. An expected failure is a result whose message the agent reads, and a change
 * tells the pages to refetch. Only a request that got no readable answer rejects.
 */
export class TaskOperations {
  constructor(private readonly deps: TaskDeps & { taskRunner: TaskRunner }) {}

  async createTask(input: NewTask, from: TaskOrigin): Promise<TaskServiceResult<TodoTask>> {
    const { taskApi, taskRunner } = this.deps;
    const created = await this.settle(
      from.origin === 'heartbeat'
        ? taskApi.suggestTask({ ...input, heartbeatSessionId: from.heartbeatSessionId })
        : taskApi.createTask(input),
      { action: 'create task', invalidates: input.projectId ? ['projects'] : [] },
    );
    if (!created.ok) return created;
    let { data } = created;
    if (from.origin === 'user' && from.startWork) {
      try {
        data = (await taskRunner.start(data.id)).item;
      } catch (error) {
        mainLog.warn('[tasks] a created task was not started', { taskId: data.id, error });
      }
    }
    this.deps.broadcastInvalidation('tasks');
    return { ok: true, data };
  }

  listTasks(workspaceId: string, limit: number, filters: TaskFilters = {}) {
    return this.settle(this.deps.taskApi.listTasks(workspaceId, { limit }, filters), {
      action: 'list tasks',
    });
  }

  async updateTask(id: string, patch: TaskPatch): Promise<TaskServiceResult<TodoTask>> {
    if (isEmpty(patch)) return { ok: false, message: 'No task fields were provided.' };
    const { taskApi, taskRunner } = this.deps;
    let { description } = patch;
    if (description) {
      const current = await taskApi.fetchTask(id);
      if (current.kind === 'data') description = keepUserText(current.data, description);
    }
    return this.settle(taskRunner.update(id, { ...patch, description }), {
      action: 'update task',
      invalidates: tasksAndMaybeProjects(patch.projectId !== undefined),
    });
  }

  dismissTask(id: string) {
    return this.updateTask(id, { status: 'canceled' });
  }

  async listProjects(
    workspaceId: string,
    includeArchived = false,
  ): Promise<TaskServiceResult<TaskProject[]>> {
    const fetchProjects = (archived: boolean) =>
      this.settle(this.deps.taskApi.listProjects(workspaceId, archived), { action: 'list projects' });
    const active = await fetchProjects(false);
    if (!active.ok || !includeArchived) return active;
    const archived = await fetchProjects(true);
    return archived.ok ? { ok: true, data: [...active.data, ...archived.data] } : archived;
  }

  createProject(workspaceId: string, { name, icon = null }: NewProject) {
    return this.settle(this.deps.taskApi.createProject(workspaceId, { name, icon }), {
      action: 'create project',
      explained: true,
      invalidates: ['projects'],
    });
  }

  updateProject(workspaceId: string, id: string, patch: ProjectPatch) {
    return this.settle(this.deps.taskApi.patchProject(workspaceId, id, patch), {
      action: 'update project',
      explained: true,
      invalidates: ['projects'],
    });
  }

  listLabels(limit = 100) {
    return this.settle(this.deps.taskApi.listLabels(limit), { action: 'list labels' });
  }

  createReviewItem(input: NewReviewItem) {
    return this.settle(this.deps.taskApi.createReviewItem(input), {
      action: 'create review item',
      invalidates: ['reviewItems'],
    });
  }

  dismissReviewItem(workspaceId: string, id: string) {
    return this.settle(this.deps.taskApi.dismissReviewItem(workspaceId, id), {
      action: 'dismiss review item',
      invalidates: ['reviewItems'],
    });
  }

  createScheduledDispatch(input: NewScheduledDispatch) {
    return this.settle(this.deps.taskApi.createScheduledDispatch(input), {
      action: 'create scheduled dispatch',
      explained: true,
      invalidates: FOLLOW_UP_RESOURCES,
    });
  }

  async updateScheduledDispatch(id: string, patch: ScheduledDispatchPatch) {
    if (isEmpty(patch)) return { ok: false, message: 'No scheduled dispatch fields were provided.' } as const;
    return this.settle(this.deps.taskApi.patchScheduledDispatch(id, patch), {
      action: 'update scheduled dispatch',
      explained: true,
      invalidates: FOLLOW_UP_RESOURCES,
    });
  }

  cancelScheduledDispatch(id: string) {
    return this.settle(this.deps.taskApi.cancelScheduledDispatch(id), {
      action: 'cancel scheduled dispatch',
      invalidates: FOLLOW_UP_RESOURCES,
    });
  }

  async listPendingDispatchesOfTask(workspaceId: string, taskId: string) {
    const pending = await this.settle(
      this.deps.taskApi.listScheduledDispatches(workspaceId, { limit: 200, status: 'scheduled' }),
      { action: 'list scheduled dispatches', explained: true },
    );
    return pending.ok ? { ...pending, data: pending.data.filter((each) => each.taskId === taskId) } : pending;
  }

  private async settle<Data>(
    request: Promise<BackendAnswer<Data>>,
    { action, explained, invalidates = [] }: Outcome,
  ): Promise<TaskServiceResult<Data>> {
    const answer = await request;
    if (answer.kind === 'refusal') return { ok: false, message: answer.error.message };
    if (answer.kind === 'status') {
      const { status, body, error } = answer;
      mainLog.warn(`[tasks] ${action.replaceAll(' ', '_')} failed`, { status, body });
      const message = (explained && error.message) || `Failed to ${action}: ${status}`;
      return { ok: false, message, code: error.code };
    }
    for (const resource of invalidates) this.deps.broadcastInvalidation(resource);
    return { ok: true, data: answer.data };
  }
}
