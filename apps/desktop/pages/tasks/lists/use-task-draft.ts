import { type ChangeEvent, type SyntheticEvent, useState } from 'react';

/** Answers nothing when the task was not added. */
export type AddTask = (text: string) => Promise<unknown>;

/** The text of an add-a-task field. It empties at once, and comes back when the task is refused. */
export function useTaskDraft(onAdd: AddTask) {
  const [text, setText] = useState('');

  async function submit(event: SyntheticEvent): Promise<void> {
    event.preventDefault();
    const typed = text.trim();
    if (!typed) return;
    setText('');
    if (!(await onAdd(typed))) setText((typedSince) => typedSince || typed);
  }

  const onChange = (event: ChangeEvent<HTMLInputElement>) => setText(event.target.value);
  return { setText, submit, inputProps: { value: text, onChange } };
}
