/*
 * Shows the runs of one automation as a menu under day headings, and reports the id of the run
 * that is picked. The runs are sorted first and grouped by day afterwards, with the labels worked
 * out against the time from `useNow`, so that a mounted menu can turn "Today" into "Yesterday".
 * The unread count and the dots on the rows follow the same rule, `isUnread`.
 */
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { Check, History } from 'lucide-react';
import { formatCount } from '../../settings/usage/usage-format';
import { getSessionDisplayTitle } from '../../stores/session/session-display-title';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { Button } from '../../ui/button';
import {
  DropdownItem,
  DropdownLabel,
  DropdownMenu,
  DropdownTrigger,
  PlainDropdownPanel,
} from '../../ui/dropdown-menu';
import { StatusDot } from '../../ui/status-dot';
import { useNow } from '../../ui/use-now';
import { runResult } from './run-groups';

/**
 * A session without a creation time gets the start of 1970, so it still has a valid date and sorts
 * behind the recent ones.
 */
const createdAt = (session: SessionListMeta) => new Date(session.createdAt ?? 0);

/** Reports that were put away are no news. */
const isUnread = ({ hasUnread, isArchived }: SessionListMeta) => hasUnread && !isArchived;

function dayLabel(date: Date, now: number): string {
  // Local calendar days are compared, not spans of 24 hours: at 00:01 a run from 22:59 is already
  // of yesterday.
  const day = new Date(now);
  if (date.toDateString() === day.toDateString()) return 'Today';
  // `setDate` carries over month ends, so from 1 May it goes to 30 April. It also steps by
  // calendar day when a clock change makes a day longer or shorter than 24 hours.
  day.setDate(day.getDate() - 1);
  if (date.toDateString() === day.toDateString()) return 'Yesterday';
  return date.toLocaleDateString(undefined, { dateStyle: 'medium' });
}

interface RunHistoryMenuProps {
  /** The automation's name. */
  displayName: string;
  /**
   * May come in any order and may be empty, in which case nothing is rendered.
   */
  items: readonly SessionListMeta[];
  currentSessionId: string;
  onSelectSession: (sessionId: string) => void;
}

export function RunHistoryMenu({
  displayName,
  items,
  currentSessionId,
  onSelectSession,
}: RunHistoryMenuProps) {
  const now = useNow();
  // Has to stay below `useNow`, since React needs the same hooks to run on every render.
  if (items.length === 0) return null;
  const unread = items.filter(isUnread).length;
  // With one fresh and one archived run this reads "2 runs, 1 unread": archived ones count as
  // runs, but not as unread.
  const countLabel = formatCount(items.length, 'run') + (unread > 0 ? `, ${unread} unread` : '');
  // `toSorted` returns a new array, so the caller's `items` keep their order.
  const newestFirst = items.toSorted((a, b) => Number(createdAt(b)) - Number(createdAt(a)));
  // A Map keeps its keys in the order they were first added, so sorted input puts the latest day
  // on top and the latest run first within each day.
  const days = Map.groupBy(newestFirst, (item) => dayLabel(createdAt(item), now));

  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          aria-label={`Open ${displayName} history (${countLabel})`}
          className="h-6 text-muted-foreground data-[state=open]:bg-foreground/8 data-[state=open]:text-foreground"
        >
          <History className="size-3.5" />
          {countLabel}
        </Button>
      </DropdownTrigger>
      <PlainDropdownPanel align="center" sideOffset={8} className="w-80 p-0">
        <div className="border-b px-3 py-2.5">
          <div className="truncate font-semibold text-sm">{displayName}</div>
          <div className="text-muted-foreground text-xs">{countLabel}</div>
        </div>
        <div className="max-h-90 overflow-y-auto p-1">
          {[...days].map(([label, sessions]) => (
            <div key={label}>
              <DropdownLabel className="uppercase tracking-wide">{label}</DropdownLabel>
              {sessions.map((session) => (
                <DropdownItem
                  key={session.id}
                  aria-current={session.id === currentSessionId ? 'page' : undefined}
                  className="aria-[current]:bg-foreground/8"
                  onSelect={() => onSelectSession(session.id)}
                >
                  <span className="w-14 shrink-0 whitespace-nowrap text-muted-foreground text-xs tabular-nums">
                    {createdAt(session).toLocaleTimeString(undefined, { timeStyle: 'short' })}
                  </span>
                  <span dir="auto" className="min-w-0 flex-1 truncate">
                    {markdownPreview(runResult(session)) || getSessionDisplayTitle(session)}
                  </span>
                  {isUnread(session) && <StatusDot label="Unread" className="bg-accent" />}
                  {session.id === currentSessionId && <Check />}
                </DropdownItem>
              ))}
            </div>
          ))}
        </div>
      </PlainDropdownPanel>
    </DropdownMenu>
  );
}
