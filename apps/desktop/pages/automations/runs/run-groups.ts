import { isNothingNew } from '@ostral/core/automations/automation';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { compareSessions } from '../../stores/session/session-order';

interface AutomationRunGroup {
  automationId: string;
  /** The newest first. */
  sessions: SessionListMeta[];
  /**
   * The run that stands for them all: the newest that waits for the user, or else is unread, or else has told them anything.
   * Archived ones do so only together.
   */
  shown: SessionListMeta;
}

/** The start of what a run has found out, or else of what was said last. */
export const runResult = ({ description, preview }: SessionListMeta) => description ?? preview;

/** The sessions that the workspace's automations generated, with the most recently active automation first. */
export function groupAutomationRuns(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
): AutomationRunGroup[] {
  const own = [...sessions].filter((session) => session.workspaceId === workspaceId && session.triggeredBy);
  return [...Map.groupBy(own, ({ triggeredBy }) => triggeredBy?.automationId)]
    .flatMap(([automationId, runs]) => {
      const active = runs.sort(compareSessions).filter(({ isArchived }) => !isArchived);
      const shown =
        active.find(({ isWaitingForUser }) => isWaitingForUser) ??
        active.find(({ hasUnread }) => hasUnread) ??
        active.find((run) => !isNothingNew(runResult(run))) ??
        active[0] ??
        runs[0];
      return automationId && shown ? { automationId, sessions: runs, shown } : [];
    })
    .sort((a, b) => compareSessions(a.shown, b.shown));
}
