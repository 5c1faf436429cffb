import { MAX_TASK_DESCRIPTION_CHARS } from '@ostral/core/tasks/task-input';
import { type ChangeEvent, type SyntheticEvent, useState } from 'react';
import { useLocation } from '../../routes/navigation';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { useStableCallback } from '../../ui/use-stable-callback';

/** Answers nothing when the task was not added. */
export type AddTask = (text: string) => Promise<unknown>;

/**
 * The text of an add-a-task field, which is a draft like a chat's. It empties at once, and comes back when the task is
 * refused, in front of what has been typed since.
 */
export function useTaskDraft(label: string, onAdd: AddTask) {
  // The pages of other projects have fields with the same labels.
  const [draftId] = useState(
    () => `add-task:${getWorkspaceId()}:${useLocation.getState().pathname}:${label}`,
  );
  const text = useSessionStore(({ drafts }) => drafts.get(draftId)?.input ?? '');

  const addTyped = useStableCallback(async () => {
    const typed = text.trim();
    if (!typed) return;
    sessionStore.setInput(draftId, '');
    if (!(await onAdd(typed)))
      sessionStore.changeInput(draftId, (typedSince) => `${typed} ${typedSince}`.trim());
  });

  function submit(event: SyntheticEvent): void {
    event.preventDefault();
    void addTyped();
  }

  const onChange = (event: ChangeEvent<HTMLInputElement>) =>
    sessionStore.setInput(draftId, event.target.value);
  const inputProps = { value: text, onChange, maxLength: MAX_TASK_DESCRIPTION_CHARS };
  return { draftId, addTyped, submit, inputProps };
}
