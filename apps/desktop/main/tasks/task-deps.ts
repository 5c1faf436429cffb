import type { SessionManager } from '../sessions/session-manager';
import type { TaskApi } from './task-api';

/** What every part of the task system works with. */
export interface TaskDeps {
  taskApi: TaskApi;
  sessionManager: SessionManager;
  broadcastInvalidation(resource: string): void;
}
