/*
 * Folds a run of tool rows under one button that shows their number and the latest activity.
 * Whether it is open is the only state kept here; the spinner, the text and the scrolling are
 * worked out from the rows on each render.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../../ui/cn';
import { Collapsible } from '../../ui/collapse-transition';
import { Spinner } from '../../ui/spinner';
import type { ToolRowItem } from '../transcript/render-item';
import type { TranscriptHandlers } from '../transcript/transcript-handlers';
import { ToolRow } from './tool-row';
import { latestActivity } from './tool-row-text';

/**
 * Beyond this many rows the list scrolls: 14 rows fit whole, while 15 get a box of 14 × 24 = 336
 * pixels.
 */
const MAX_VISIBLE_ROWS = 14;
/**
 * In pixels, and equal to the `h-6` line of a tool row at the default root font size. Change both
 * together, or the box cuts a row.
 */
const ROW_HEIGHT = 24;

interface ToolGroupProps extends Pick<TranscriptHandlers, 'onOpenToolDetails'> {
  rows: readonly ToolRowItem[];
  defaultExpanded?: boolean;
}

export function ToolGroup({ rows, defaultExpanded = false, onOpenToolDetails }: ToolGroupProps) {
  // The default counts on the first mount only; a later change of the prop does not open or close
  // the group.
  const [open, setOpen] = useState(defaultExpanded);
  // Also the key of the span that shows it, so a new text mounts a new span and the fade-in plays
  // again.
  const activity = latestActivity(rows);
  const isAtWork = rows.some(({ status }) => status === 'running');
  // Running work takes precedence: with one running and one backgrounded row the spinner keeps its
  // plain colour, and takes the accent only when nothing runs.
  const isInBackground = !isAtWork && rows.some(({ status }) => status === 'backgrounded');
  const scrolls = rows.length > MAX_VISIBLE_ROWS;
  return (
    <div data-tool-group="true" data-search-exclude="true" className="select-none text-muted-foreground">
      <button
        type="button"
        aria-expanded={open}
        className="focus-ring flex h-6 w-full items-center gap-2 rounded-md text-left transition-colors hover:text-foreground"
        onClick={() => setOpen(!open)}
      >
        <ChevronRight
          className={cn('size-3.5 shrink-0 transition-transform duration-150 ease-out', open && 'rotate-90')}
        />
        <span className="min-w-5 shrink-0 rounded-[5px] bg-foreground/6 px-1.5 text-center font-medium text-2xs/4.5 tabular-nums">
          {rows.length}
        </span>
        <span key={activity} className={cn('truncate', isAtWork && 'animate-fade-in')}>
          {activity}
        </span>
        {(isAtWork || isInBackground) && !open && (
          <Spinner className={cn('shrink-0 text-xs', isInBackground && 'text-accent')} />
        )}
      </button>
      <Collapsible open={open}>
        <ul
          className={cn('mt-1 ml-1.5 border-l pl-4', scrolls && 'overflow-y-auto rounded-r-md py-1')}
          style={{ maxHeight: scrolls ? MAX_VISIBLE_ROWS * ROW_HEIGHT : undefined }}
        >
          {rows.map((row) => (
            <ToolRow key={row.key} row={row} onOpenToolDetails={onOpenToolDetails} />
          ))}
        </ul>
      </Collapsible>
    </div>
  );
}
