import { groupAutomationRuns } from '../automations/runs/run-groups';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { compareSessions } from '../stores/session/session-order';

interface ListOptions {
  /** Whether the chats of tasks have their own screens. Otherwise they are listed, or nobody could see or stop them. */
  hasTasks: boolean;
  openId?: string | null;
}

/** Every row that some filter can show, in display order. */
export function listedSessions(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
  { hasTasks, openId }: ListOptions,
): SessionListMeta[] {
  const own = [...sessions].filter((session) => session.workspaceId === workspaceId);
  const chats = own.filter(
    ({ hidden, triggeredBy, isTaskChat }) => !triggeredBy && (!hidden || (isTaskChat && !hasTasks)),
  );
  // The runs of an automation are hidden one by one.
  const automationRows = groupAutomationRuns(own, workspaceId, openId).map(({ row }) => row);
  return [...chats, ...automationRows].sort(compareSessions);
}
