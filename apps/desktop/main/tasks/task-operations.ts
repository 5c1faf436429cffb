/*
 * Carries out an agent's task, project, label, review and follow-up requests against the backend
 * and turns the answers into results with a message. `read` does the translation and the
 * broadcasts, `show` records in `known` what the agent gets to see, and `settle` does both.
 * `known` is the shared state behind the updates: before a change, the current record is fetched
 * with `read` and handed to `known.refuse`, which may answer with a message that stops the change.
 * Using `settle` for that fetch would record the user's newer values as seen before the
 * comparison.
 */
import { pick } from '@ostral/core/records/pick';
import { localDueTime, parseDueTime } from '@ostral/core/tasks/due-time';
import type { NewProject, ProjectPatch, TaskProject } from '@ostral/core/tasks/project';
import type { NewReviewItem } from '@ostral/core/tasks/review-item';
import type {
  NewScheduledDispatch,
  ScheduledDispatchPatch,
  ScheduledTaskDispatch,
} from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { NewTask, TaskFilters, TaskPatch } from '@ostral/core/tasks/task-input';
import { mainLog } from '@ostral/shared/logging/logger';
import type { Identified, KnownRecords } from '@ostral/shared/session-tools/known-records';
import { type BackendAnswer, dataOrThrow } from './backend-answer';
import { keepChoices } from './task-choices';
import type { TaskDeps } from './task-deps';
import type { TaskRunner } from './task-runner';
import { keepUserText } from './user-updates-block';

/**
 * `code` is there just for failures that came with an error status, as taken from the backend's
 * error.
 */
export type TaskServiceResult<Data> =
  { ok: true; data: Data } | { ok: false; message: string; code?: string };

/**
 * Decides the endpoint and what follows: a heartbeat's task is merely suggested, while a user's
 * task also keeps the choices of the chat it was noted in and may be started.
 */
export type TaskOrigin =
  | { origin: 'heartbeat'; heartbeatSessionId: string }
  /** `notedIn` is the session whose agent creates the task, and may want the work begun at once. */
  | { origin: 'user'; notedIn: string; startWork?: boolean };

interface Outcome {
  /** Completes "Failed to …". */
  action: string;
  /** Whether the message of a failed answer's body says more than its status. */
  explained?: boolean;
  /**
   * Resources whose pages refetch. They are broadcast on success alone.
   */
  invalidates?: readonly string[];
}

const DAY_MS = 24 * 3_600_000;
/** More tasks than this the backend does not list at once. */
const MAX_LISTED = 200;
/**
 * A change to a follow-up makes the task pages refetch as well as the list of follow-ups.
 */
const FOLLOW_UP_RESOURCES = ['tasks', 'scheduledDispatches'];

/**
 * A key that is present but undefined counts as absent, while null is a real change that clears a
 * field. An empty object has nothing to fail the test and so counts as empty.
 */
const isEmpty = (patch: object) => Object.values(patch).every((value) => value === undefined);
const tasksAndMaybeProjects = (projectsChanged: boolean) =>
  projectsChanged ? ['tasks', 'projects'] : ['tasks'];

/**
 * What one agent can do with tasks. An expected failure is a result whose message the agent reads, and a change
 * tells the pages to refetch. Only a request that got no readable answer rejects.
 */
export class TaskOperations {
  constructor(
    private readonly deps: TaskDeps & { taskRunner: TaskRunner },
    private readonly known: KnownRecords,
  ) {}

  /** What the user can change of the tasks and projects that the agent knows. The latest changes come first. */
  async readKnown(workspaceId: string): Promise<Identified[]> {
    // `title` stands for tasks and `taskCount` for projects. A kind that the agent has no record
    // of costs no request.
    const knows = (field: string) => this.known.idsWith(field).length > 0;
    const { taskApi } = this.deps;
    // The two lists are fetched side by side but fail differently: a failed task list throws,
    // while a failed project list just leaves the projects out of the result.
    const [tasks, projects] = await Promise.all([
      knows('title')
        ? dataOrThrow(taskApi.listTasks(workspaceId, { limit: MAX_LISTED }, {}), 'tasks list failed')
        : [],
      knows('taskCount') ? this.readProjects(workspaceId, true) : undefined,
    ]);
    const latest = tasks.toSorted((one, other) => Date.parse(other.updatedAt) - Date.parse(one.updatedAt));
    return [
      ...latest.map((task) => ({
        ...pick(task, ['id', 'title', 'status', 'projectId', 'labelIds']),
        scheduledAt: localDueTime(task.scheduledAt),
      })),
      ...(projects?.ok ? projects.data.map((project) => pick(project, ['id', 'name', 'archived'])) : []),
    ];
  }

  async createTask(input: NewTask, from: TaskOrigin): Promise<TaskServiceResult<TodoTask>> {
    const { taskApi, taskRunner, sessionManager } = this.deps;
    // `tasks` is missing from `invalidates` on purpose: it is broadcast at the end, when the work
    // may have begun, so the pages do not first fetch the task as not started.
    const created = await this.settle(
      from.origin === 'heartbeat'
        ? taskApi.suggestTask({ ...input, heartbeatSessionId: from.heartbeatSessionId })
        : taskApi.createTask(input),
      { action: 'create task', invalidates: input.projectId ? ['projects'] : [] },
    );
    if (!created.ok) return created;
    let { data } = created;
    if (from.origin === 'user') {
      // By now the task exists on the backend. An error from here on must not turn into a failed
      // creation, or the agent might create the task a second time.
      try {
        const chat = sessionManager.context.sessions.resolve(from.notedIn);
        // The choices are written before the start, so they are in place by the time the runner
        // takes over the task. A session that no longer resolves leaves none.
        if (chat) keepChoices(data.id, chat);
        if (from.startWork) data = (await taskRunner.start(data.id)).item;
        // `settle` has shown the task as it was created. The start may have changed it, so the
        // newer record takes its place.
        this.known.show(data.id, data);
      } catch (error) {
        // The agent sees by its status that it did not start.
        mainLog.warn('[tasks] a created task was left as a plain todo', { taskId: data.id, error });
      }
    }
    this.deps.broadcastInvalidation('tasks');
    return { ok: true, data };
  }

  /**
   * With a time filter, the backend is asked for a range that is wider by a day on both sides, and
   * the exact range and the page are cut here. Without one, the backend does the paging.
   */
  async listTasks(
    workspaceId: string,
    { limit, offset }: { limit: number; offset: number },
    filters: TaskFilters = {},
  ) {
    const { scheduledAtFrom, scheduledAtBefore } = filters;
    // A missing bound parses to NaN, with which every comparison is false, so that side stays open
    // in `isWithin`.
    const from = Date.parse(scheduledAtFrom ?? '');
    const before = Date.parse(scheduledAtBefore ?? '');
    const isByTime = scheduledAtFrom || scheduledAtBefore;
    // The backend goes by where the user was when they chose a day.
    const widened = {
      ...filters,
      scheduledAtFrom: scheduledAtFrom && new Date(from - DAY_MS).toISOString(),
      scheduledAtBefore: scheduledAtBefore && new Date(before + DAY_MS).toISOString(),
    };
    // `read` and not `settle`, because tasks that are filtered out below must not count as seen by
    // the agent.
    const listed = await this.read(
      this.deps.taskApi.listTasks(workspaceId, isByTime ? { limit: MAX_LISTED } : { limit, offset }, widened),
      { action: 'list tasks' },
    );
    const isWithin = ({ scheduledAt }: TodoTask) => {
      const due = parseDueTime(scheduledAt) ?? Number.NaN;
      // The lower bound is included and the upper one is not: from 10:00 to before 12:00 keeps
      // 10:00 and drops 12:00. Written as a negation so that a NaN bound lets a task pass; `due >=
      // from && due < before` would drop them all.
      return !(due < from || due >= before);
    };
    // The offset counts in the filtered list: limit 20 and offset 20 give its 21st to 40th task.
    // It cannot be passed to the backend, whose wider list has other tasks in those places.
    return this.show(
      listed.ok && isByTime
        ? { ...listed, data: listed.data.filter(isWithin).slice(offset, offset + limit) }
        : listed,
    );
  }

  async updateTask(id: string, patch: TaskPatch): Promise<TaskServiceResult<TodoTask>> {
    if (isEmpty(patch)) return { ok: false, message: 'No task fields were provided.' };
    const { taskApi, taskRunner } = this.deps;
    const action = 'update task';
    const current = await this.read(taskApi.fetchTask(id), { action });
    if (!current.ok) return current;
    // Compares the fetched task with what the agent knows. Just title, project and labels of the
    // patch take part; a new status other than canceled, a date or a description is not checked
    // here.
    const refusal = this.known.refuse(id, current.data, {
      ...pick(patch, ['title', 'projectId', 'labelIds']),
      // What the user has added there would go from the list unseen.
      ...(patch.status === 'canceled' && { title: null }),
    });
    if (refusal) return { ok: false, message: refusal };
    // An undefined, null or empty description passes through as it is, so leaving it alone or
    // clearing it keeps its meaning. Other text is combined with the fetched task first.
    const description = patch.description && keepUserText(current.data, patch.description);
    // The update goes through the runner and not straight to `taskApi`. A `projectId` of null also
    // counts as a change of project, so the projects refetch when a task is taken out of one.
    return this.settle(taskRunner.update(id, { ...patch, description }), {
      action,
      invalidates: tasksAndMaybeProjects(patch.projectId !== undefined),
    });
  }

  /**
   * Dismissing is an update to `canceled`, so it passes through the same comparison and may be
   * refused.
   */
  dismissTask(id: string) {
    return this.updateTask(id, { status: 'canceled' });
  }

  async listProjects(workspaceId: string, includeArchived = false) {
    return this.show(await this.readProjects(workspaceId, includeArchived));
  }

  createProject(workspaceId: string, { name, icon = null }: NewProject) {
    return this.settle(this.deps.taskApi.createProject(workspaceId, { name, icon }), {
      action: 'create project',
      explained: true,
      invalidates: ['projects'],
    });
  }

  async updateProject(
    workspaceId: string,
    id: string,
    patch: ProjectPatch,
  ): Promise<TaskServiceResult<TaskProject>> {
    // Archived projects are included, since the id may belong to one and a patch may bring it
    // back.
    const current = await this.readProjects(workspaceId, true);
    // `project` is false when the list failed and undefined when the id is not in it. Then there
    // is nothing to compare, and the backend's answer to the patch decides.
    const project = current.ok && current.data.find((each) => each.id === id);
    const refusal = project && this.known.refuse(id, project, patch);
    if (refusal) return { ok: false, message: refusal };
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

  async updateScheduledDispatch(
    workspaceId: string,
    id: string,
    patch: ScheduledDispatchPatch,
  ): Promise<TaskServiceResult<ScheduledTaskDispatch>> {
    if (isEmpty(patch)) return { ok: false, message: 'No scheduled dispatch fields were provided.' };
    // Just the time is compared, so the rest of the patch plays no part in a refusal.
    const refusal = await this.refuseNewTime(workspaceId, id, pick(patch, ['runAt']));
    if (refusal) return { ok: false, message: refusal };
    return this.settle(this.deps.taskApi.patchScheduledDispatch(id, patch), {
      action: 'update scheduled dispatch',
      explained: true,
      invalidates: FOLLOW_UP_RESOURCES,
    });
  }

  async cancelScheduledDispatch(
    workspaceId: string,
    id: string,
  ): Promise<TaskServiceResult<ScheduledTaskDispatch>> {
    // No patch is passed, as a cancellation brings no new time to compare.
    const refusal = await this.refuseNewTime(workspaceId, id);
    if (refusal) return { ok: false, message: refusal };
    return this.settle(this.deps.taskApi.cancelScheduledDispatch(id), {
      action: 'cancel scheduled dispatch',
      invalidates: FOLLOW_UP_RESOURCES,
    });
  }

  async listPendingDispatchesOfTask(workspaceId: string, taskId: string) {
    return this.show(await this.readPendingDispatchesOfTask(workspaceId, taskId));
  }

  /** Not for the agent to see. */
  async readPendingDispatchesOfTask(workspaceId: string, taskId: string) {
    // The workspace's pending dispatches are fetched as a whole and narrowed to the task here, so
    // the limit of 200 applies before the filter.
    const pending = await this.readPendingDispatches(workspaceId);
    return pending.ok ? { ...pending, data: pending.data.filter((each) => each.taskId === taskId) } : pending;
  }

  /** Of a follow-up, the user changes only the time. */
  private async refuseNewTime(
    workspaceId: string,
    id: string,
    patch?: Pick<ScheduledDispatchPatch, 'runAt'>,
  ) {
    // Reads without `show`, so the time that the user may have set is still news to `known` when
    // it is compared. A dispatch that is not among the pending ones has no current time, and no
    // refusal comes from here.
    const pending = await this.readPendingDispatches(workspaceId);
    const current = pending.ok ? pending.data.find((each) => each.id === id) : undefined;
    return current && this.known.refuse(id, pick(current, ['runAt']), patch);
  }

  private readPendingDispatches(workspaceId: string) {
    return this.read(
      this.deps.taskApi.listScheduledDispatches(workspaceId, { limit: 200, status: 'scheduled' }),
      { action: 'list scheduled dispatches', explained: true },
    );
  }

  private async readProjects(
    workspaceId: string,
    includeArchived: boolean,
  ): Promise<TaskServiceResult<TaskProject[]>> {
    const fetchProjects = (archived: boolean) =>
      this.read(this.deps.taskApi.listProjects(workspaceId, archived), { action: 'list projects' });
    // The active ones come first. A failure of either request is returned as such, so a list that
    // should hold both is not returned with one half.
    const active = await fetchProjects(false);
    if (!active.ok || !includeArchived) return active;
    const archived = await fetchProjects(true);
    return archived.ok ? { ok: true, data: [...active.data, ...archived.data] } : archived;
  }

  /**
   * Maps the three kinds of answer: a refusal passes on its own message, an error status is logged
   * and worded, and data is a success. A rejected request is not caught, so it reaches the caller.
   */
  private async read<Data>(
    request: Promise<BackendAnswer<Data>>,
    { action, explained, invalidates = [] }: Outcome,
  ): Promise<TaskServiceResult<Data>> {
    const answer = await request;
    if (answer.kind === 'refusal') return { ok: false, message: answer.error.message };
    if (answer.kind === 'status') {
      const { status, body, error } = answer;
      mainLog.warn(`[tasks] ${action.replaceAll(' ', '_')} failed`, { status, body });
      // `||` also covers an explained answer whose message is empty. A 500 without one reads
      // "Failed to create task: 500".
      const message = (explained && error.message) || `Failed to ${action}: ${status}`;
      return { ok: false, message, code: error.code };
    }
    for (const resource of invalidates) this.deps.broadcastInvalidation(resource);
    return { ok: true, data: answer.data };
  }

  private show<Data extends Identified | Identified[]>(
    result: TaskServiceResult<Data>,
  ): TaskServiceResult<Data> {
    // `flat` makes a single record and a list alike. A failed result has no records, so nothing is
    // noted and it is returned unchanged.
    const shown: Identified[] = result.ok ? [result.data].flat() : [];
    for (const record of shown) this.known.show(record.id, record);
    return result;
  }

  /** For what the agent gets to see. */
  private async settle<Data extends Identified | Identified[]>(
    request: Promise<BackendAnswer<Data>>,
    outcome: Outcome,
  ): Promise<TaskServiceResult<Data>> {
    return this.show(await this.read(request, outcome));
  }
}
