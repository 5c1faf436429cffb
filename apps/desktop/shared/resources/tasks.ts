/*
 * Declares what can be asked about tasks, projects, review items, scheduled dispatches, labels,
 * list items and the sweep summary. Each resource has its own interface, and `TaskResources`
 * gathers them under the names that a request uses. Where a workspace matters, the parameters
 * build on one of two types: one requires its id, the other lets the caller leave it out. Updating
 * or cancelling a scheduled dispatch goes by the dispatch's id alone.
 */
import type { NewProject, ProjectCommand, TaskProject } from '@ostral/core/tasks/project';
import type { ReviewItem, ReviewItemCommand } from '@ostral/core/tasks/review-item';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TaskSweepSummary } from '@ostral/core/tasks/sweep-summary';
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import type { NewTask, TaskFilters } from '@ostral/core/tasks/task-input';
import type { NewTaskLabel, TaskLabel, TaskLabelPatch } from '@ostral/core/tasks/task-label';

type InWorkspace = { workspaceId: string };
/** By default the workspace of the calling window. */
type InWindowWorkspace = Partial<InWorkspace>;

/**
 * The task sits under `item` here, while the other commands answer it bare, so a caller has to
 * know which command it sent before it reads the result.
 */
export interface TaskRunResult {
  sessionId: string;
  item: TodoTask;
}

export interface TasksResource {
  list: { params: InWindowWorkspace & TaskFilters; result: TodoTask[] };
  /** The backend decides whether the new task starts at once. */
  create: { params: InWindowWorkspace & Omit<NewTask, 'workspaceId' | 'sourceId'>; result: TodoTask };
  /** "start" and "retry" answer a run result, every other command the task. */
  run: { params: TaskCommand; result: TodoTask | TaskRunResult };
}

export interface ProjectsResource {
  /** The active projects, then the archived ones. */
  list: { params: InWindowWorkspace; result: TaskProject[] };
  create: { params: InWindowWorkspace & { input: NewProject }; result: TaskProject };
  /**
   * Carries one command for one project, and answers the project whatever the command was.
   */
  update: { params: InWindowWorkspace & { projectId: string; command: ProjectCommand }; result: TaskProject };
}

export interface ReviewItemsResource {
  /** Those that are unread. */
  list: { params: InWorkspace; result: ReviewItem[] };
  /**
   * The result is `unknown`, so a caller has to narrow it before use.
   */
  run: { params: ReviewItemCommand; result: unknown };
}

/**
 * `status` accepts nothing but "failed"; pending dispatches are asked for by leaving it out.
 */
export interface ScheduledDispatchesResource {
  /** Those that are pending, unless the failed ones are asked for. */
  list: { params: InWorkspace & { status?: 'failed' }; result: ScheduledTaskDispatch[] };
  create: {
    params: InWorkspace & { taskId: string; instruction: string; runAt: string };
    result: ScheduledTaskDispatch;
  };
  /**
   * Both changes are optional, so the text and the time can be changed separately or together.
   */
  update: { params: { id: string; instruction?: string; runAt?: string }; result: ScheduledTaskDispatch };
  run: { params: { action: 'cancel'; id: string }; result: ScheduledTaskDispatch };
}

export interface TaskLabelsResource {
  /**
   * Labels take no workspace id, unlike the lists of review items and dispatches.
   */
  list: { params: { limit?: number }; result: TaskLabel[] };
  create: { params: { input: NewTaskLabel }; result: TaskLabel };
  update: { params: { labelId: string; input: TaskLabelPatch }; result: TaskLabel };
  delete: { params: { labelId: string }; result: unknown };
}

export interface TaskListItemsResource {
  /** As the backend composes them. */
  list: { params: InWorkspace; result: unknown[] };
}

export interface TaskSweepSummaryResource {
  /**
   * Despite the name `list`, the answer is a single summary or null, not an array.
   */
  list: { params: InWorkspace; result: TaskSweepSummary | null };
}

/**
 * A resource added here reaches `ResourceOperations` by inheritance, without an entry there.
 */
export interface TaskResources {
  tasks: TasksResource;
  projects: ProjectsResource;
  reviewItems: ReviewItemsResource;
  scheduledDispatches: ScheduledDispatchesResource;
  taskLabels: TaskLabelsResource;
  taskListItems: TaskListItemsResource;
  taskSweepSummary: TaskSweepSummaryResource;
}
