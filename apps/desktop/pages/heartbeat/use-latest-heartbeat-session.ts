import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import { useMemo } from 'react';
import { useSessionMetaMap } from '../stores/session/session-hooks';

export function useLatestHeartbeatSession(workspaceId: string | null) {
  const sessions = useSessionMetaMap();
  return useMemo(
    () =>
      [...sessions.values()]
        .filter((session) => session.workspaceId === workspaceId && isHeartbeatSession(session))
        .sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))[0],
    [sessions, workspaceId],
  );
}
