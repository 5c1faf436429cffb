/*
 * Describes what the task tools are handed: the shared task dependencies minus the raw task API,
 * plus operations, a runner and sweep summaries, along with the two kinds of server context
 * singled out by tag.
 */
import type { TasksServerContext } from '../../session-runtime/ports';
import type { TaskSweepSummaryStore } from '../sweep-summary-store';
import type { TaskDeps } from '../task-deps';
import type { TaskOperations } from '../task-operations';
import type { TaskRunner } from '../task-runner';

export interface TaskToolDeps extends Omit<TaskDeps, 'taskApi'> {
  operations: TaskOperations;
  taskRunner: TaskRunner;
  sweepSummaries: TaskSweepSummaryStore;
}

export type HeartbeatContext = Extract<TasksServerContext, { kind: 'heartbeat' }>;
export type TaskAttachedContext = Extract<TasksServerContext, { kind: 'taskAttached' }>;
