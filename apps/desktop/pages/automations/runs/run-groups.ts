import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { compareSessions } from '../../stores/session/session-order';

interface AutomationRunGroup {
  automationId: string;
  /** The newest first. */
  sessions: SessionListMeta[];
  /** The newest that is not archived, or the newest of all when the whole group is archived. */
  latestSession: SessionListMeta;
  /** Archived runs do not count. */
  hasUnread: boolean;
}

/** The sessions that the workspace's automations generated, with the most recently active automation first. */
export function groupAutomationRuns(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
): AutomationRunGroup[] {
  const own = [...sessions].filter((session) => session.workspaceId === workspaceId && session.triggeredBy);
  return [...Map.groupBy(own, ({ triggeredBy }) => triggeredBy?.automationId)]
    .flatMap(([automationId, runs]) => {
      const active = runs.sort(compareSessions).filter(({ isArchived }) => !isArchived);
      const latestSession = active[0] ?? runs[0];
      if (!automationId || !latestSession) return [];
      return { automationId, sessions: runs, latestSession, hasUnread: active.some((run) => run.hasUnread) };
    })
    .sort((a, b) => compareSessions(a.latestSession, b.latestSession));
}
