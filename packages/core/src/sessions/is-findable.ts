import type { SessionFields } from './session-fields';

/**
 * Whether the user can come upon the session, and so has to find it again with its files. A run of an automation or a
 * task's chat is hidden only because the automation or the task stands for it in the list.
 */
export function isFindable({
  hidden,
  triggeredBy,
  todoTaskId,
}: Pick<SessionFields, 'hidden' | 'triggeredBy' | 'todoTaskId'>): boolean {
  return !hidden || Boolean(triggeredBy || todoTaskId);
}
