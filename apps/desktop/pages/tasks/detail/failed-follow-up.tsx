import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskProgress } from '@ostral/core/tasks/waiting-task';
import { InfoBox } from '../../ui/info-box';
import { useFailedFollowUp } from '../model/use-failed-follow-up';

export function FailedFollowUp({ task, session }: { task: TodoTask; session?: TaskProgress }) {
  const followUp = useFailedFollowUp(task, session);
  if (!followUp) return null;
  return (
    <InfoBox role="alert" variant="error">
      <p>The scheduled follow-up "{followUp.instruction}" did not run. Send it below to run it now.</p>
      {followUp.failureMessage && <p>{followUp.failureMessage}</p>}
    </InfoBox>
  );
}
