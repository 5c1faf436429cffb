/*
 * Counts the marked rows that lie above and below the visible part of a scroll pane, and scrolls
 * to the nearest one on a click. Rows are found in the DOM by their `data-unread` attribute, so
 * whatever renders them has to set it. The measurements sit in state for the labels, while a click
 * measures afresh, because the pane may have moved since.
 */
import { ArrowDown, ArrowUp } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { cn } from '../ui/cn';
import { watchViewport } from './watch-viewport';

type Direction = 'above' | 'below';

/** Why a row has a dot. One that waits for the user's answer or approval still does so when they have read it. */
export const ROW_MARKS = ['waiting', 'unread'] as const;
export type RowMark = (typeof ROW_MARKS)[number];

const LANDING_MARGIN = 12;
/** Rows in a group pass under its sticky header. */
const GROUP_HEADER_HEIGHT = 28;

interface HiddenRow {
  mark: RowMark;
  /** How far the pane has to scroll to show it. */
  distance: number;
}

/** The marked rows that are out of view. */
function findHidden(viewport: HTMLElement): Record<Direction, HiddenRow[]> {
  const pane = viewport.getBoundingClientRect();
  const topMargin =
    LANDING_MARGIN + (viewport.querySelector('[data-session-group]') ? GROUP_HEADER_HEIGHT : 0);
  // `querySelectorAll` answers in document order, so both lists run from top to bottom. `jump`
  // relies on that to pick the nearest row. A row that is partly in view goes into neither list.
  const hidden: Record<Direction, HiddenRow[]> = { above: [], below: [] };
  for (const row of viewport.querySelectorAll<HTMLElement>('[data-unread]')) {
    const mark = row.dataset.unread as RowMark;
    const { top, bottom } = row.getBoundingClientRect();
    // Negative, since the pane scrolls up. With groups, a pane top at 100 and a row top at 40 give
    // 40 - 100 - 40 = -100, which leaves the row 40 pixels below the edge, clear of the header.
    if (bottom <= pane.top) hidden.above.push({ mark, distance: top - pane.top - topMargin });
    if (top >= pane.bottom) hidden.below.push({ mark, distance: bottom - pane.bottom + LANDING_MARGIN });
  }
  return hidden;
}

function JumpToUnreadPill({
  direction,
  rows,
  onClick,
}: {
  direction: Direction;
  rows: readonly HiddenRow[];
  onClick: () => void;
}) {
  const Arrow = direction === 'above' ? ArrowUp : ArrowDown;
  // Keeps the order of `ROW_MARKS`, so waiting rows are named before unread ones, and a mark
  // without rows is left out of the text.
  const counts = ROW_MARKS.map((mark) => ({
    mark,
    count: rows.filter((row) => row.mark === mark).length,
  })).filter(({ count }) => count > 0);
  return (
    <button
      type="button"
      inert={rows.length === 0}
      aria-label={`Jump to ${counts.map(({ mark }) => mark).join(' or ')} session ${direction} (${rows.length})`}
      className={cn(
        'focus-ring absolute left-1/2 z-sticky flex h-6 -translate-x-1/2 items-center gap-1 whitespace-nowrap rounded-full bg-foreground px-2.5 font-medium text-background text-xs shadow-medium transition-opacity',
        direction === 'above' ? 'top-2' : 'bottom-2',
        rows.length === 0 && 'opacity-0',
      )}
      onClick={onClick}
    >
      <Arrow className="size-3" />
      {counts.map(({ mark, count }) => `${count} ${mark}`).join(', ')}
    </button>
  );
}

interface JumpToUnreadPillsProps {
  viewportRef: RefObject<HTMLElement | null>;
  /** Changes whenever the set of marked rows does. */
  unreadKey: string;
}

export function JumpToUnreadPills({ viewportRef, unreadKey }: JumpToUnreadPillsProps) {
  const [hidden, setHidden] = useState<Record<Direction, HiddenRow[]>>({ above: [], below: [] });

  useEffect(() => {
    const viewport = viewportRef.current;
    // An empty key means that no row is marked, so there is nothing to watch.
    if (!viewport || !unreadKey) return;
    return watchViewport(viewport, () => setHidden(findHidden(viewport)));
  }, [viewportRef, unreadKey]);

  function jump(direction: Direction): void {
    const viewport = viewportRef.current;
    // The nearest row is the last one above or the first one below. With none left, `next` is
    // undefined and nothing scrolls.
    const next = viewport && findHidden(viewport)[direction].at(direction === 'above' ? -1 : 0);
    if (next) viewport.scrollBy({ top: next.distance, behavior: 'smooth' });
  }

  if (!unreadKey) return null;
  return (
    <>
      <JumpToUnreadPill direction="above" rows={hidden.above} onClick={() => jump('above')} />
      <JumpToUnreadPill direction="below" rows={hidden.below} onClick={() => jump('below')} />
    </>
  );
}
