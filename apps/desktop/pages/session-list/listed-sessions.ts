import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { compareSessions } from './session-order';

/** An automation has one row, for which its latest run that is not archived stands. */
function automationRunRow(runs: SessionListMeta[]): SessionListMeta[] {
  const active = runs.sort(compareSessions).filter(({ isArchived }) => !isArchived);
  const latest = active[0] ?? runs[0];
  if (!latest) return [];
  const hasUnread = active.some((run) => run.hasUnread);
  return [hasUnread && !latest.hasUnread ? { ...latest, hasUnread } : latest];
}

/** Every row that some filter can show, in display order. */
export function listedSessions(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
): SessionListMeta[] {
  const own = [...sessions].filter(
    (session) =>
      session.workspaceId === workspaceId && !session.hidden && session.label !== HEARTBEAT_SESSION_LABEL,
  );
  const byAutomation = Map.groupBy(own, ({ triggeredBy }) => triggeredBy?.automationId);
  return [...byAutomation]
    .flatMap(([automationId, group]) => (automationId === undefined ? group : automationRunRow(group)))
    .sort(compareSessions);
}
