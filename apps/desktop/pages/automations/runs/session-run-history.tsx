import { navigateToSession } from '../../routes/navigation';
import { useSessionMetaMap } from '../../stores/session/session-hooks';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { useAutomations } from '../automation-data';
import { groupAutomationRuns } from './run-groups';
import { RunHistoryMenu } from './run-history-menu';

/** For the header of a session that an automation generated: the way to that automation's other runs. */
export function SessionRunHistory({ session }: { session: SessionListMeta }) {
  const automation = useAutomations().data.find(({ id }) => id === session.triggeredBy?.automationId);
  const group = groupAutomationRuns(useSessionMetaMap().values(), session.workspaceId).find(
    ({ automationId }) => automationId === session.triggeredBy?.automationId,
  );
  return (
    <RunHistoryMenu
      // The runs of a deleted automation stay, and share one row of the session list.
      displayName={automation?.name ?? 'Automation'}
      items={group?.sessions ?? []}
      currentSessionId={session.id}
      onSelectSession={navigateToSession}
    />
  );
}
