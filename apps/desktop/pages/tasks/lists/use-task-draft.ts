import { MAX_TASK_DESCRIPTION_CHARS } from '@ostral/core/tasks/task-input';
import { type ChangeEvent, type SyntheticEvent, useState } from 'react';
import { useLocation } from '../../routes/navigation';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { useStableCallback } from '../../ui/use-stable-callback';

/** Answers nothing when the task was not added. */
export type AddTask = (text: string, notes?: string) => Promise<unknown>;

const joinNotes = (...notes: string[]) => notes.filter(Boolean).join('\n\n');

/**
 * The text of an add-a-task field, which is a draft like a chat's. It empties at once, and comes back when the task is
 * refused, in front of what has been typed since. Notes stay with the field until they go with a task or the user takes them
 * out: nothing else has them any more.
 */
export function useTaskDraft(listId: string, onAdd: AddTask) {
  // The pages of other projects have fields of the same name.
  const [draftId] = useState(
    () => `add-task:${getWorkspaceId()}:${useLocation.getState().pathname}:${listId}`,
  );
  const notesId = `${draftId}:notes`;
  const text = useSessionStore(({ drafts }) => drafts.get(draftId)?.input ?? '');
  const notes = useSessionStore(({ drafts }) => drafts.get(notesId)?.input ?? '');
  const removeNotes = () => sessionStore.setInput(notesId, '');

  const fill = useStableCallback((title: string, itsNotes: string) => {
    sessionStore.setInput(draftId, title);
    sessionStore.changeInput(notesId, (earlier) => joinNotes(earlier, itsNotes));
  });

  const addTyped = useStableCallback(async () => {
    const typed = text.trim();
    if (!typed) return;
    sessionStore.setInput(draftId, '');
    removeNotes();
    if (await onAdd(typed, notes || undefined)) return;
    sessionStore.changeInput(draftId, (typedSince) => `${typed} ${typedSince}`.trim());
    sessionStore.changeInput(notesId, (since) => joinNotes(notes, since));
  });

  function submit(event: SyntheticEvent): void {
    event.preventDefault();
    void addTyped();
  }

  const onChange = (event: ChangeEvent<HTMLInputElement>) =>
    sessionStore.setInput(draftId, event.target.value);
  const inputProps = { value: text, onChange, maxLength: MAX_TASK_DESCRIPTION_CHARS };
  return { fill, addTyped, submit, inputProps, notes, removeNotes };
}
