import { groupAutomationRuns } from '../automations/runs/run-groups';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { compareSessions } from '../stores/session/session-order';

/** Every row that some filter can show, in display order. */
export function listedSessions(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
): SessionListMeta[] {
  const own = [...sessions].filter((session) => session.workspaceId === workspaceId);
  const chats = own.filter(({ hidden, triggeredBy }) => !hidden && !triggeredBy);
  // The runs of an automation are hidden one by one; its latest stands for them all.
  const automationRows = groupAutomationRuns(own, workspaceId).map(({ latestSession, hasUnread }) =>
    hasUnread && !latestSession.hasUnread ? { ...latestSession, hasUnread } : latestSession,
  );
  return [...chats, ...automationRows].sort(compareSessions);
}
