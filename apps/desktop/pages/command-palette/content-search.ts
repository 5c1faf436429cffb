import { delay } from '@ostral/core/async/delay';
import type { SessionSearchReply } from '@ostral/core/sessions/session-search-result';
import { useEffect, useState } from 'react';
import { rpc } from '../bridge-client/requests';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import type { PaletteItem } from './palette-item';
import { sessionItem } from './palette-sources';

const CONTENT_SEARCH_MIN_QUERY_LENGTH = 2;
const CONTENT_SEARCH_DEBOUNCE_MS = 150;

/**
 * The sessions whose transcripts hold the query. After a start their texts are still to be read, and the hits come in the
 * course of that. Hits for any other query are never answered.
 */
export function useContentSearch(query: string): {
  hits: SessionSearchReply['results'];
  isSearching: boolean;
} {
  const workspaceId = useActiveWorkspaceId();
  const [reply, setReply] = useState<SessionSearchReply & { query: string }>();
  const isSearchable = query.length >= CONTENT_SEARCH_MIN_QUERY_LENGTH;

  useEffect(() => {
    if (!workspaceId || !isSearchable) return;
    let superseded = false;
    const cancel = delay(async () => {
      let latest: SessionSearchReply = { results: [], isWhole: false };
      for (let goesOn = false; !latest.isWhole; goesOn = true) {
        const { results } = latest;
        latest = await rpc('session.search', { query, workspaceId, goesOn }).catch(() => ({
          results,
          isWhole: true,
        }));
        if (superseded) return;
        setReply({ ...latest, query });
      }
    }, CONTENT_SEARCH_DEBOUNCE_MS);
    return () => {
      superseded = true;
      cancel();
    };
  }, [query, workspaceId, isSearchable]);

  if (reply?.query === query) return { hits: reply.results, isSearching: !reply.isWhole };
  return { hits: [], isSearching: isSearchable && workspaceId !== null };
}

/** Rows for the sessions that are not shown already. */
export function mergeContentResults(
  hits: SessionSearchReply['results'],
  shown: PaletteItem[],
): PaletteItem[] {
  const shownIds = new Set(shown.map(({ id }) => id));
  return hits
    .map(({ sessionId, title, snippet, ...session }) =>
      sessionItem({ ...session, id: sessionId, name: title, preview: snippet }),
    )
    .filter(({ id }) => !shownIds.has(id));
}
