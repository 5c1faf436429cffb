/*
 * Takes the user's account of what went wrong with a task and submits it along with the session's
 * id. The draft lives in this component's state, so it is lost on unmount.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import { useState } from 'react';
import { rpcResponse } from '../../bridge-client/requests';
import { ReportDialog } from '../../help/report-dialog';
import { toastReportStored } from '../../help/toast-report-stored';
import { dataOrToast } from '../actions/task-requests';

interface TaskBugReportDialogProps {
  task: TodoTask;
  sessionId: string;
  onClose: () => void;
}

export function TaskBugReportDialog({ task, sessionId, onClose }: TaskBugReportDialogProps) {
  const [text, setText] = useState('');
  // Also blocks closing, so the draft stays until the request has settled.
  const [isSending, setSending] = useState(false);

  async function send(): Promise<void> {
    setSending(true);
    const description = `${text.trim()}\n\nTask: ${task.title} (${task.id}, ${task.status})`;
    const request = rpcResponse('session.submitBugReport', { sessionId, description });
    const receipt = await dataOrToast(request, 'Failed to submit bug report');
    setSending(false);
    // Without a receipt the dialog stays open with its text, ready for another try.
    if (!receipt) return;
    toastReportStored();
    onClose();
  }

  return (
    <ReportDialog
      open
      title="Tell us what went wrong"
      explanation="Submitting a report uploads this task's session so we can investigate with the relevant context."
      text={text}
      isSending={isSending}
      onTextChange={setText}
      onSend={send}
      onClose={() => isSending || onClose()}
    />
  );
}
