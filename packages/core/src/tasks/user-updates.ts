import type { TodoTask } from './task';

/** Between these, a task's description holds what the user has answered in its chat. */
export const USER_UPDATES_START = '<!-- ostral:task-user-updates -->';
export const USER_UPDATES_END = '<!-- /ostral:task-user-updates -->';

/** For the user, who sees the answers in the chat, and here would see the ids by which they are told apart. */
function withoutUserUpdates(description: string): string {
  const start = description.indexOf(USER_UPDATES_START);
  const end = description.indexOf(USER_UPDATES_END, start);
  if (start < 0 || end < 0) return description;
  return description.slice(0, start) + description.slice(end + USER_UPDATES_END.length);
}

/** All that a task says below its title: why it is there, and what there is to know. */
export function taskNotes({ rationale, description }: Pick<TodoTask, 'rationale' | 'description'>): string {
  const texts = [rationale, withoutUserUpdates(description ?? '').trim()];
  return [...new Set(texts)].filter(Boolean).join('\n\n');
}
