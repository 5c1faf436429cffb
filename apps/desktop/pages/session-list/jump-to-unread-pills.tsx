import { ArrowDown, ArrowUp } from 'lucide-react';
import { type RefObject, useEffect, useState } from 'react';
import { cn } from '../ui/cn';
import { watchViewport } from './watch-viewport';

type Direction = 'above' | 'below';

const LANDING_MARGIN = 12;
/** Rows in a group pass under its sticky header. */
const GROUP_HEADER_HEIGHT = 28;

/** For each unread row that is out of view, how far the pane has to scroll to show it. */
function measureUnread(viewport: HTMLElement): Record<Direction, number[]> {
  const pane = viewport.getBoundingClientRect();
  const rows = [...viewport.querySelectorAll('[data-unread]')].map((row) => row.getBoundingClientRect());
  const topMargin =
    LANDING_MARGIN + (viewport.querySelector('[data-session-group]') ? GROUP_HEADER_HEIGHT : 0);
  return {
    above: rows.filter((row) => row.bottom <= pane.top).map((row) => row.top - pane.top - topMargin),
    below: rows
      .filter((row) => row.top >= pane.bottom)
      .map((row) => row.bottom - pane.bottom + LANDING_MARGIN),
  };
}

function JumpToUnreadPill({
  direction,
  count,
  onClick,
}: {
  direction: Direction;
  count: number;
  onClick: () => void;
}) {
  const Arrow = direction === 'above' ? ArrowUp : ArrowDown;
  return (
    <button
      type="button"
      inert={count === 0}
      aria-label={`Jump to unread session ${direction} (${count})`}
      className={cn(
        'focus-ring absolute left-1/2 z-sticky flex h-6 -translate-x-1/2 items-center gap-1 rounded-full bg-foreground px-2.5 font-medium text-background text-xs shadow-medium transition-opacity',
        direction === 'above' ? 'top-2' : 'bottom-2',
        count === 0 && 'opacity-0',
      )}
      onClick={onClick}
    >
      <Arrow className="size-3" />
      {count} unread
    </button>
  );
}

interface JumpToUnreadPillsProps {
  viewportRef: RefObject<HTMLElement | null>;
  /** Changes whenever the set of unread rows does. */
  unreadKey: string;
}

export function JumpToUnreadPills({ viewportRef, unreadKey }: JumpToUnreadPillsProps) {
  const [above, setAbove] = useState(0);
  const [below, setBelow] = useState(0);

  useEffect(() => {
    const viewport = viewportRef.current;
    if (!viewport || !unreadKey) return;
    return watchViewport(viewport, () => {
      const hidden = measureUnread(viewport);
      setAbove(hidden.above.length);
      setBelow(hidden.below.length);
    });
  }, [viewportRef, unreadKey]);

  function jump(direction: Direction): void {
    const viewport = viewportRef.current;
    const top = viewport && measureUnread(viewport)[direction].at(direction === 'above' ? -1 : 0);
    if (top) viewport.scrollBy({ top, behavior: 'smooth' });
  }

  if (!unreadKey) return null;
  return (
    <>
      <JumpToUnreadPill direction="above" count={above} onClick={() => jump('above')} />
      <JumpToUnreadPill direction="below" count={below} onClick={() => jump('below')} />
    </>
  );
}
