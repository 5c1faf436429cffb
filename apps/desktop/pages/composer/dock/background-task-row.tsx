/*
 * Draws one background task as a rail row whose button asks over rpc for that task to be stopped.
 * While the call runs, the button is disabled. A success changes nothing here: the row stays until
 * the parent no longer passes the task.
 */
import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import { Square } from 'lucide-react';
import { rpc } from '../../bridge-client/requests';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { toastFailure } from '../../ui/toast-failure';
import { ComposerRailRow } from './composer-dock';

/** What goes on beside the turn, which "Stop" does not reach. The row goes once it has ended. */
export function BackgroundTaskRow({ sessionId, task }: { sessionId: string; task: BackgroundTask }) {
  const stop = useAsyncAction(async () => {
    try {
      const { success, error } = await rpc('session.stopTask', { sessionId, taskId: task.id });
      // A refusal comes back as a result and not as an exception. Throwing it sends both kinds of
      // failure through the same toast.
      if (!success) throw new Error(error);
    } catch (error) {
      toastFailure('Could not stop it', error);
    }
  });
  // Needed only when the task has no intent or an empty one.
  const what = task.type === 'agent' ? 'An agent' : 'A command';
  return (
    <ComposerRailRow className="gap-2 text-muted-foreground text-xs">
      <Spinner className="size-3.5" />
      <span dir="auto" className="min-w-0 flex-1 truncate" title={task.intent}>
        {task.intent ? `In the background: ${task.intent}` : `${what} runs in the background`}
      </span>
      <Button variant="ghost" size="xs" disabled={stop.pending} onClick={() => void stop.trigger()}>
        <Square className="size-2.5 fill-current" />
        Stop
      </Button>
    </ComposerRailRow>
  );
}
