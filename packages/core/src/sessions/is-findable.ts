import type { SessionFields } from './session-fields';
import { starterOf } from './session-starter';

/**
 * Whether the user can come upon the session, and so has to find it again. A run of an automation or the heartbeat, or a
 * task's chat, is hidden only because the automation, the companion or the task stands for it in the list.
 */
export function isFindable(
  session: Pick<SessionFields, 'hidden' | 'label' | 'triggeredBy' | 'todoTaskId'>,
): boolean {
  return !session.hidden || Boolean(starterOf(session) || session.todoTaskId);
}
