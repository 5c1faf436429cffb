/*
 * Selects a session's sign-in requests and entries from the store, partitions them, and adds a
 * render item for each call that has a request of its own to show.
 */
import { useMemo } from 'react';
import { useSessionSelector } from '../../../stores/session/session-hooks';
import type { StateRenderingItem } from '../../transcript/render-item';
import { partitionAuthRequests } from './partition-auth-requests';

export function useAuthRequestPlacements(sessionId: string) {
  const requests = useSessionSelector(sessionId, ({ runtime }) => runtime.pendingAuthRequests);
  // Nearly always there is no request, and then a new entry costs nothing here.
  const entries = useSessionSelector(sessionId, (session) =>
    session.runtime.pendingAuthRequests?.length ? session.entries : undefined,
  );
  // The empty fallbacks are made inside the memo. As dependencies, new arrays would differ at each
  // render and defeat it.
  return useMemo(() => {
    const partition = partitionAuthRequests(entries ?? [], requests ?? []);
    const stateRenderingItems = [...partition.authStateRenderingRequestsBySourceCallId.keys()].map(
      (sourceCallId): StateRenderingItem => ({ kind: 'auth-request', sourceCallId }),
    );
    return { ...partition, stateRenderingItems };
  }, [entries, requests]);
}
