export interface BulkNewTask {
  title: string;
  labelIds?: string[];
  projectId?: string;
  /** As the model wrote it: it may not be a date at all. */
  scheduledAt?: string;
}

/** "archive" completes tasks and "delete" dismisses them. `clearSchedule` wins over `scheduledAt`. */
export type BulkOp =
  | { kind: 'schedule'; taskIds: string[]; scheduledAt?: string; clearSchedule?: true }
  | { kind: 'addToProject'; taskIds: string[]; projectId: string }
  | { kind: 'archive'; taskIds: string[] }
  | { kind: 'delete'; taskIds: string[] }
  | { kind: 'create'; newTasks: BulkNewTask[] };

/** A plan that the user reviews before any of it is applied. */
export interface BulkSuggestion {
  title: string;
  detail: string;
  ops: BulkOp[];
}
