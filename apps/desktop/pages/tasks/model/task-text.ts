import { MAX_TASK_DESCRIPTION_CHARS, normalizeTaskTitle } from '@ostral/core/tasks/task-input';

/** A text that is too long for a title is kept whole in the description, before any notes. */
export function splitTaskText(
  typed: string,
  notes?: string,
): { title: string; description?: string } | undefined {
  const text = typed.trim();
  const title = normalizeTaskTitle(text);
  if (!title) return undefined;
  const description = [text.length > title.length && text, notes].filter(Boolean).join('\n\n');
  return description ? { title, description: description.slice(0, MAX_TASK_DESCRIPTION_CHARS) } : { title };
}

export function taskDisplayTitle({ title }: { title: string }): string {
  return title.trim() || 'Untitled';
}
