import { useState } from 'react';
import { sessionStore } from '../../stores/session/session-store';
import { taskActions } from '../../tasks/actions/task-actions';
import { RenameDialog } from '../../ui/rename-dialog';

interface SessionRenameOptions {
  sessionId: string;
  displayTitle: string;
  /** The session of a task is renamed with its task. */
  taskId?: string;
}

/** Draw `renameDialog` outside the menu that calls `handleRename`. */
export function useSessionRename({ sessionId, displayTitle, taskId }: SessionRenameOptions) {
  // The page outlives a switch of session, so the dialog remembers which one it was opened for.
  const [renamedId, setRenamedId] = useState<string | null>(null);
  const [name, setName] = useState('');
  const [submitting, setSubmitting] = useState(false);

  function handleRename(): void {
    setName(displayTitle);
    setRenamedId(sessionId);
  }

  async function renameTask(id: string): Promise<string | undefined> {
    setSubmitting(true);
    const task = await taskActions.rename(id, name);
    setSubmitting(false);
    return task?.title;
  }

  async function submit(): Promise<void> {
    if (name.trim() !== displayTitle) {
      const title = taskId ? await renameTask(taskId) : name.trim();
      if (!title) return;
      sessionStore.rename(sessionId, title);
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
      value={name}
      onValueChange={setName}
      onSubmit={submit}
    />
  );
  return { handleRename, renameDialog };
}
