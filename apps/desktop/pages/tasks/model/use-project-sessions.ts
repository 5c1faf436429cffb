import { useMemo } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { useSessionMetaMap } from '../../stores/session/session-hooks';

/** By project id, the chats filed under it that are no task's thread, newest first. */
export function useProjectSessions() {
  const tasks = useDataStore((state) => state.tasks);
  const sessions = useSessionMetaMap();
  const threads = useMemo(() => new Set(tasks.map(({ sessionId }) => sessionId)), [tasks]);
  return useMemo(() => {
    const filed = [...sessions.values()]
      .filter(({ id, projectId }) => projectId && !threads.has(id))
      .sort((a, b) => (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0));
    return Map.groupBy(filed, ({ projectId }) => projectId);
  }, [sessions, threads]);
}
