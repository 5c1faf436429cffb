import type { TodoTask } from '@ostral/core/tasks/task';
import { sessionStore } from '../../stores/session/session-store';
import { Button } from '../../ui/button';
import { InfoBox } from '../../ui/info-box';
import { taskActions } from '../actions/task-actions';
import { useFailedFollowUps } from '../model/use-failed-follow-ups';

interface FailedFollowUpsProps {
  task: TodoTask;
  /** The draft of the field below, by which a follow-up can still be sent. */
  draftId: string;
}

/** Each stays until the user takes it up or dismisses it: nothing else has done what it was for. */
export function FailedFollowUps({ task, draftId }: FailedFollowUpsProps) {
  const failed = useFailedFollowUps(task.workspaceId).filter(({ taskId }) => taskId === task.id);
  return failed.map(({ id, instruction, failureMessage }) => {
    const dismiss = () => taskActions.cancelContinuation(id);
    const takeUp = () => {
      sessionStore.returnToDraft(draftId, instruction);
      void dismiss();
    };
    return (
      <InfoBox key={id} role="alert" variant="error">
        <p>The scheduled follow-up "{instruction}" did not run.</p>
        {failureMessage && <p>{failureMessage}</p>}
        <div className="mt-1 flex gap-4">
          <Button variant="link" className="h-auto p-0" onClick={takeUp}>
            Edit and send
          </Button>
          <Button variant="link" className="h-auto p-0" onClick={dismiss}>
            Dismiss
          </Button>
        </div>
      </InfoBox>
    );
  });
}
