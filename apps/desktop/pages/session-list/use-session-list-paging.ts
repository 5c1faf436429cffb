import { startTransition, useCallback, useMemo, useState } from 'react';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import type { SessionGroupBy } from '../stores/session/session-order';

const PAGE_SIZE = 50;

/**
 * The first pages of sessions that are already filtered and in display order. Each group is paged by itself:
 * otherwise a label whose sessions are all old would be missing from the list.
 */
export function useSessionListPaging(items: readonly SessionListMeta[], groupBy: SessionGroupBy) {
  const [limit, setLimit] = useState(PAGE_SIZE);
  const flatItems = useMemo(() => {
    const groups = Map.groupBy(items, ({ label }) => (groupBy === 'label' && label) || null);
    const shown = new Set([...groups.values()].flatMap((group) => group.slice(0, limit)));
    return items.filter((item) => shown.has(item));
  }, [items, groupBy, limit]);
  // As a transition, so that drawing a page of rows does not hold up the scrolling that asked for it.
  const loadMore = useCallback(() => startTransition(() => setLimit((current) => current + PAGE_SIZE)), []);
  return { flatItems, hasMore: flatItems.length < items.length, loadMore };
}
