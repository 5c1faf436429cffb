import { isNothingNew } from '@ostral/core/automations/automation';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { compareSessions } from '../../stores/session/session-order';

interface AutomationRunGroup {
  automationId: string;
  /** The newest first. */
  sessions: SessionListMeta[];
  /**
   * Stands for them all, unread while any of them is, and as recent as the latest news. It leads to the newest run that
   * waits for the user, or else to the latest news until that is read, and then to the open run, or else to the newest.
   * An older one that is still unread would look like the latest. Archived ones do so only together, until a later one has
   * something to tell.
   */
  row: SessionListMeta;
}

/** Whether two sessions share a row: that of an automation stands for its open run also while it leads to later news. */
export function isSameRow(one: SessionListMeta | undefined, other: SessionListMeta | undefined): boolean {
  if (!one || !other) return false;
  const automationId = one.triggeredBy?.automationId;
  return (
    one.id === other.id || (automationId !== undefined && automationId === other.triggeredBy?.automationId)
  );
}

/** The start of what a run has found out, or else of what was said last. */
export const runResult = ({ description, preview }: SessionListMeta) => description ?? preview;

/** The latest begun first. Sending what an earlier one has drafted does not make that the latest. */
const compareRuns = (a: SessionListMeta, b: SessionListMeta) =>
  (b.createdAt ?? 0) - (a.createdAt ?? 0) || compareSessions(a, b);

/** The sessions that the workspace's automations generated, with the most recently active automation first. */
export function groupAutomationRuns(
  sessions: Iterable<SessionListMeta>,
  workspaceId: string | null,
  openId?: string | null,
): AutomationRunGroup[] {
  const own = [...sessions].filter((session) => session.workspaceId === workspaceId && session.triggeredBy);
  return [...Map.groupBy(own, ({ triggeredBy }) => triggeredBy?.automationId)]
    .flatMap(([automationId, runs]) => {
      const archived = runs.sort(compareRuns).find(({ isArchived }) => isArchived);
      const listed = runs.filter(({ isArchived }) => !isArchived);
      const waiting = listed.find(({ isWaitingForUser }) => isWaitingForUser);
      const worthwhile = listed.filter((run) => !isNothingNew(runResult(run)));
      const news = worthwhile.find(({ sessionState }) => sessionState === 'idle');
      const active = waiting || news || !archived ? listed : [];
      const latest = active.find((run) => worthwhile.includes(run)) ?? active[0] ?? archived;
      if (!automationId || !latest) return [];
      const shown = waiting ?? (news?.hasUnread ? news : active.find(({ id }) => id === openId)) ?? latest;
      const hasUnread = active.some((run) => run.hasUnread);
      return {
        automationId,
        sessions: runs,
        row: { ...shown, hasUnread, lastMessageAt: latest.lastMessageAt },
      };
    })
    .sort((a, b) => compareSessions(a.row, b.row));
}
