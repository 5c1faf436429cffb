import type { TasksServerContext } from '../../session-runtime/ports';
import type { TaskSweepSummaryStore } from '../sweep-summary-store';
import type { TaskDeps } from '../task-deps';
import type { TaskOperations } from '../task-operations';

export interface TaskToolDeps extends Omit<TaskDeps, 'taskApi'> {
  operations: TaskOperations;
  sweepSummaries: TaskSweepSummaryStore;
}

export type HeartbeatContext = Extract<TasksServerContext, { kind: 'heartbeat' }>;
export type TaskAttachedContext = Extract<TasksServerContext, { kind: 'taskAttached' }>;
