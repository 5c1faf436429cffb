import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { useMemo } from 'react';
import { useSessionMetaMap } from '../stores/session/session-hooks';

/** The latest that is unread, or else the latest: a run that failed or is still at work must not hide a briefing. */
export function useLatestHeartbeatSession(workspaceId: string | null) {
  const sessions = useSessionMetaMap();
  return useMemo(() => {
    const [latest, ...earlier] = [...sessions.values()]
      .filter((session) => session.workspaceId === workspaceId && isHeartbeatSession(session))
      .sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0));
    return latest?.hasUnread ? latest : (earlier.find(({ hasUnread }) => hasUnread) ?? latest);
  }, [sessions, workspaceId]);
}
