import { useMemo, useState } from 'react';
import type { SessionListMeta } from '../stores/session/session-list-meta';

/** Few enough that the next group is near. */
const FIRST_ROWS = 50;

interface Group {
  groupKey: string;
  sessions: readonly SessionListMeta[];
}

/** Each group shows its newest sessions, and all of them once its older ones are asked for. */
export function useSessionListPaging<Shown extends Group>(groups: readonly Shown[] | undefined) {
  const [wholeGroups, setWholeGroups] = useState<readonly string[]>([]);
  const pagedGroups = useMemo(
    () =>
      groups?.map((group) => {
        const isWhole = wholeGroups.includes(group.groupKey);
        const count = isWhole ? group.sessions.length : FIRST_ROWS;
        return { ...group, sessions: group.sessions.slice(0, count), older: group.sessions.slice(count) };
      }),
    [groups, wholeGroups],
  );
  return { pagedGroups, showOlder: (groupKey: string) => setWholeGroups((keys) => [...keys, groupKey]) };
}
