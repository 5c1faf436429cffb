import type { TodoTask } from '@ostral/core/tasks/task';
import { InfoBox } from '../../ui/info-box';
import { useFailedFollowUp } from '../model/use-failed-follow-up';

export function FailedFollowUp({ task, lastMessageAt }: { task: TodoTask; lastMessageAt?: number }) {
  const followUp = useFailedFollowUp(task, lastMessageAt);
  if (!followUp) return null;
  return (
    <InfoBox role="alert" variant="error">
      <p>Could not run the scheduled follow-up "{followUp.instruction}". Send it below to try again.</p>
      {followUp.failureMessage && <p>{followUp.failureMessage}</p>}
    </InfoBox>
  );
}
