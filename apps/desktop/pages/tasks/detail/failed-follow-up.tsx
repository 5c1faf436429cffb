import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { useEffect, useState } from 'react';
import { ipcDataOr, resourceResponse } from '../../bridge-client/requests';
import { useDataStore } from '../../stores/data/data-state';
import { InfoBox } from '../../ui/info-box';

function useLastFailedFollowUp({ id, workspaceId }: TodoTask): ScheduledTaskDispatch | undefined {
  const [failed, setFailed] = useState<ScheduledTaskDispatch[]>([]);
  const pending = useDataStore((state) => state.scheduledDispatches);
  // Asked again when the pending ones change, since one that leaves them may have failed.
  useEffect(() => {
    let isCurrent = true;
    void resourceResponse('scheduledDispatches', 'list', { workspaceId, status: 'failed' }).then((answer) => {
      if (isCurrent) setFailed(ipcDataOr(answer, []));
    });
    return () => {
      isCurrent = false;
    };
  }, [workspaceId, pending]);
  return failed
    .filter(({ taskId }) => taskId === id)
    .reduce<ScheduledTaskDispatch | undefined>(
      (last, each) => (last && Date.parse(last.runAt) > Date.parse(each.runAt) ? last : each),
      undefined,
    );
}

/** A follow-up that could not be delivered never reached the session, so it shows until the session moves on. */
export function FailedFollowUp({ task, lastMessageAt = 0 }: { task: TodoTask; lastMessageAt?: number }) {
  const followUp = useLastFailedFollowUp(task);
  if (!followUp || Date.parse(followUp.runAt) < lastMessageAt) return null;
  return (
    <InfoBox role="alert" variant="error">
      <p>Could not run the scheduled follow-up "{followUp.instruction}". Send it below to try again.</p>
      {followUp.failureMessage && <p>{followUp.failureMessage}</p>}
    </InfoBox>
  );
}
