/*
 * Defines the two kinds of entry in the review queue, told apart by their kind, over a shared base
 * of id, time and texts. It also maps sessions to their tasks, so that a session's prompts can be
 * tied to a task.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import type { TodoTask } from '@ostral/core/tasks/task';

export type AttentionItem = { type: 'auth'; request: AuthElicitationView } | PendingUserActionRequest;

export interface ReviewItemSummary {
  title: string;
  target: string | null;
  subject: string | null;
  message: string | null;
  statusLabel: string;
  responseLabel: string;
}

interface ReviewItemBase {
  id: string;
  /**
   * Groups and their items are sorted by this, larger first.
   */
  sortTimestampMs: number;
  summary: ReviewItemSummary;
  /** What to do next, and why. */
  overview: { title: string; body: string };
}

export interface TaskAttentionReviewItem extends ReviewItemBase {
  kind: 'task-attention';
  sessionId: string;
  task: TodoTask;
  attentionItem: AttentionItem;
}

export type ReviewQueueItem =
  | TaskAttentionReviewItem
  | (ReviewItemBase & {
      kind: 'action-card';
      /**
       * Null is allowed here, unlike for a task prompt, which needs a session to be answered in.
       */
      sessionId: string | null;
      task: TodoTask | null;
      card: ActionCard;
    });

/** Of several tasks with one session, the last. */
export function tasksBySession(tasks: readonly TodoTask[]): Map<string, TodoTask> {
  // Tasks without a session add no entry.
  return new Map(tasks.flatMap((task) => (task.sessionId ? [[task.sessionId, task] as const] : [])));
}
