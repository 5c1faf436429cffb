/*
 * Shows one error box for a task's scheduled follow-up that did not run, with the failure message
 * if there is one. The hook picks the follow-up from the task and its session, and the component
 * only renders the result. "Edit and send" puts the instruction back into the given draft, while
 * "Dismiss" cancels the follow-up by its id.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskProgress } from '@ostral/core/tasks/waiting-task';
import { sessionStore } from '../../stores/session/session-store';
import { Button } from '../../ui/button';
import { InfoBox } from '../../ui/info-box';
import { taskActions } from '../actions/task-actions';
import { useFailedFollowUp } from '../model/use-failed-follow-up';

interface FailedFollowUpProps {
  task: TodoTask;
  session?: TaskProgress;
  /** The draft of the field below, by which the follow-up can still be sent. */
  draftId: string;
}

export function FailedFollowUp({ task, session, draftId }: FailedFollowUpProps) {
  const followUp = useFailedFollowUp(task, session);
  // Without a follow-up there is no box at all, so a caller can render this for a task
  // unconditionally.
  if (!followUp) return null;
  const { id, instruction, failureMessage } = followUp;
  return (
    <InfoBox role="alert" variant="error">
      <p>The scheduled follow-up "{instruction}" did not run.</p>
      {failureMessage && <p>{failureMessage}</p>}
      <div className="mt-1 flex gap-4">
        <Button
          variant="link"
          className="h-auto p-0"
          onClick={() => sessionStore.returnToDraft(draftId, instruction)}
        >
          Edit and send
        </Button>
        <Button variant="link" className="h-auto p-0" onClick={() => taskActions.cancelContinuation(id)}>
          Dismiss
        </Button>
      </div>
    </InfoBox>
  );
}
