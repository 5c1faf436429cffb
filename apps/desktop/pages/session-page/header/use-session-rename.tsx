/*
 * Holds the state of a rename dialog and gives back the function that opens it and the element to
 * draw. Opening copies the shown title into the field, and submitting sends the name to the task
 * or to the session, then closes the dialog.
 */
import { MAX_TASK_TITLE_CHARS } from '@ostral/core/tasks/task-input';
import { useState } from 'react';
import { sessionStore } from '../../stores/session/session-store';
import { taskActions } from '../../tasks/actions/task-actions';
import { RenameDialog } from '../../ui/rename-dialog';

interface SessionRenameOptions {
  sessionId: string;
  displayTitle: string;
  /** A task's chat is renamed with the task. */
  taskId?: string;
}

/** Draw `renameDialog` outside the menu that calls `handleRename`. */
export function useSessionRename({ sessionId, displayTitle, taskId }: SessionRenameOptions) {
  // The page outlives a switch of session, so the dialog remembers which one it was opened for.
  const [renamedId, setRenamedId] = useState<string | null>(null);
  const [name, setName] = useState('');
  const [submitting, setSubmitting] = useState(false);

  function handleRename(): void {
    // Filled on opening only, so a title that changes meanwhile does not overwrite what the user
    // is typing.
    setName(displayTitle);
    setRenamedId(sessionId);
  }

  async function renameTask(id: string): Promise<boolean> {
    setSubmitting(true);
    const task = await taskActions.rename(id, name);
    setSubmitting(false);
    return Boolean(task);
  }

  async function submit(): Promise<void> {
    // An unchanged name closes the dialog without a request: for the title "Plan", typing " Plan "
    // trims to the same text.
    if (name.trim() !== displayTitle) {
      // A task rename that gives no task back leaves the dialog open with the typed name, ready
      // for another try.
      if (!taskId) sessionStore.rename(sessionId, name.trim());
      else if (!(await renameTask(taskId))) return;
    }
    setRenamedId(null);
  }

  const renameDialog = (
    <RenameDialog
      open={renamedId === sessionId}
      onOpenChange={(open) => open || setRenamedId(null)}
      title={taskId ? 'Rename Task' : 'Rename Session'}
      placeholder={taskId ? 'Enter task title...' : 'Enter session name...'}
      submitting={submitting}
      maxLength={taskId ? MAX_TASK_TITLE_CHARS : undefined}
      value={name}
      onValueChange={setName}
      onSubmit={submit}
    />
  );
  return { handleRename, renameDialog };
}
