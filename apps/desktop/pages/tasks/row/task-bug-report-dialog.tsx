import type { TodoTask } from '@ostral/core/tasks/task';
import { useState } from 'react';
import { rpcResponse } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../../ui/dialog';
import { TextArea } from '../../ui/text-area';
import { dataOrToast } from '../actions/task-requests';

interface TaskBugReportDialogProps {
  task: TodoTask;
  sessionId: string;
  onClose: () => void;
}

export function TaskBugReportDialog({ task, sessionId, onClose }: TaskBugReportDialogProps) {
  const [text, setText] = useState('');
  const [isSending, setSending] = useState(false);

  async function send(): Promise<void> {
    setSending(true);
    const description = `${text.trim()}\n\nTask: ${task.title} (${task.id}, ${task.status})`;
    const request = rpcResponse('session.submitBugReport', { sessionId, description });
    const receipt = await dataOrToast(request, 'Failed to submit bug report');
    setSending(false);
    if (!receipt) return;
    appToast.success('Bug report sent');
    onClose();
  }

  return (
    <Dialog open onOpenChange={() => isSending || onClose()}>
      <DialogPanel>
        <DialogHeader>
          <DialogTitle>Tell us what went wrong</DialogTitle>
          <DialogDescription>
            Submitting a report uploads this task's session so we can investigate with the relevant context.
          </DialogDescription>
        </DialogHeader>
        <TextArea
          value={text}
          disabled={isSending}
          aria-label="What happened?"
          placeholder="What happened?"
          className="min-h-28"
          onChange={(event) => setText(event.target.value)}
        />
        <DialogFooter>
          <Button variant="outline" disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={isSending || !text.trim()} onClick={send}>
            {isSending ? 'Sending...' : 'Send report'}
          </Button>
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
