/*
 * Declares what the resource handler factories are given: the task dependencies without
 * `sessionManager`, plus runner, sweep summaries and window workspaces.
 */
import type { WindowWorkspaces } from '../../ipc/resource-workspace';
import type { TaskSweepSummaryStore } from '../sweep-summary-store';
import type { TaskDeps } from '../task-deps';
import type { TaskRunner } from '../task-runner';

export interface TaskResourceDeps extends Omit<TaskDeps, 'sessionManager'> {
  taskRunner: TaskRunner;
  sweepSummaries: TaskSweepSummaryStore;
  workspaceContextController: WindowWorkspaces;
}
