import { MAX_TASK_DESCRIPTION_CHARS } from '@ostral/core/tasks/task-input';
import { type ChangeEvent, type SyntheticEvent, useState } from 'react';
import { useLocation } from '../../routes/navigation';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { useStableCallback } from '../../ui/use-stable-callback';

/** Answers nothing when the task was not added. */
export type AddTask = (text: string, notes?: string) => Promise<unknown>;

/**
 * The text of an add-a-task field, which is a draft like a chat's. It empties at once, and comes back when the task is
 * refused, in front of what has been typed since.
 */
export function useTaskDraft(label: string, onAdd: AddTask) {
  // The pages of other projects have fields with the same labels.
  const [draftId] = useState(
    () => `add-task:${getWorkspaceId()}:${useLocation.getState().pathname}:${label}`,
  );
  /** What else is known of the text in the field. It is a draft, too, and goes once the field is emptied. */
  const notesId = `${draftId}:notes`;
  const text = useSessionStore(({ drafts }) => drafts.get(draftId)?.input ?? '');

  function fill(typed: string, notes = ''): void {
    sessionStore.setInput(draftId, typed);
    sessionStore.setInput(notesId, notes);
  }

  const addTyped = useStableCallback(async () => {
    const typed = text.trim();
    if (!typed) return;
    const notes = useSessionStore.getState().drafts.get(notesId)?.input;
    fill('');
    if (await onAdd(typed, notes || undefined)) return;
    sessionStore.changeInput(draftId, (typedSince) => `${typed} ${typedSince}`.trim());
    sessionStore.changeInput(notesId, (notesSince) => [notes, notesSince].filter(Boolean).join('\n\n'));
  });

  function submit(event: SyntheticEvent): void {
    event.preventDefault();
    void addTyped();
  }

  function onChange({ target: { value } }: ChangeEvent<HTMLInputElement>): void {
    if (value.trim()) sessionStore.setInput(draftId, value);
    else fill(value);
  }
  const inputProps = { value: text, onChange, maxLength: MAX_TASK_DESCRIPTION_CHARS };
  return { fill: useStableCallback(fill), addTyped, submit, inputProps };
}
