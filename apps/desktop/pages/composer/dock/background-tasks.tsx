/*
 * Shows the background tasks of a session as rail rows, each with its own Stop. With two or more
 * tasks a counting row comes first and the single rows appear below it on demand. The list comes
 * wholly from the props, and stopping a task does not take it out here.
 */
import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import { ChevronDown, Square } from 'lucide-react';
import { useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { toastFailure } from '../../ui/toast-failure';
import { ComposerRailRow } from './composer-dock';

/**
 * Both a refused stop and a failed call end in the toast, and the row stays, so the user can press
 * again once the action is no longer pending.
 */
function BackgroundTaskRow({ sessionId, task }: { sessionId: string; task: BackgroundTask }) {
  const stop = useAsyncAction(async () => {
    try {
      const { success, error } = await rpc('session.stopTask', { sessionId, taskId: task.id });
      // Turns a result without success into an exception, so that the catch below handles it too.
      if (!success) throw new Error(error);
    } catch (error) {
      toastFailure('Could not stop it', error);
    }
  });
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

interface BackgroundTasksProps {
  sessionId: string;
  tasks: readonly BackgroundTask[];
}

/**
 * What goes on beside the turn, which "Stop" does not reach. Each row goes once it has ended. An agent that sends out ten
 * others leaves the chat above in view: several share one row until the user opens it.
 */
export function BackgroundTasks({ sessionId, tasks }: BackgroundTasksProps) {
  // Lives above the rows, so it outlasts a change in their number: a list that was opened with two
  // tasks, shrinks to one and grows to three is open again.
  const [isExpanded, setExpanded] = useState(false);
  // One task gets its own row whatever the state above says. With none, neither the counting row
  // nor any other is drawn.
  const isList = tasks.length > 1;
  return (
    <>
      {isList && (
        <ComposerRailRow className="text-muted-foreground text-xs">
          <button
            type="button"
            aria-expanded={isExpanded}
            className="focus-ring flex min-w-0 flex-1 items-center gap-2 rounded-sm text-start hover:text-foreground"
            onClick={() => setExpanded(!isExpanded)}
          >
            <Spinner className="size-3.5" />
            {tasks.length} run in the background
            <ChevronDown className={cn('size-3.5 transition-transform', isExpanded && 'rotate-180')} />
          </button>
        </ComposerRailRow>
      )}
      {(isExpanded || !isList) &&
        tasks.map((task) => <BackgroundTaskRow key={task.id} sessionId={sessionId} task={task} />)}
    </>
  );
}
