/*
 * Styled table elements that pass their remaining props to the native tags. They depend on each
 * other: the row names a group that its cells look at, and the table's separate borders with zero
 * spacing let the cells draw the rules.
 */
import type { ComponentProps } from 'react';
import { cn } from '../cn';

/** Row rules are inset shadows on separate cells, because a sticky header would leave its border behind. */
export function Table({ className, noWrapper, ...props }: ComponentProps<'table'> & { noWrapper?: boolean }) {
  const table = (
    <table
      className={cn('w-full caption-bottom border-separate border-spacing-0 text-sm', className)}
      {...props}
    />
  );
  return noWrapper ? table : <div className="w-full overflow-x-auto">{table}</div>;
}

export function TableRow({ className, ...props }: ComponentProps<'tr'>) {
  return (
    <tr
      className={cn(
        'group/row transition-colors hover:bg-foreground/2 data-[state=selected]:bg-foreground/5',
        className,
      )}
      {...props}
    />
  );
}

/**
 * Sticks to the top of the nearest scrolling box, with a background of its own because rows pass
 * beneath it.
 */
export function TableHead({ className, ...props }: ComponentProps<'th'>) {
  return (
    <th
      className={cn(
        'sticky top-0 z-local h-9 whitespace-nowrap bg-card px-3 text-left font-medium text-muted-foreground text-xs shadow-[inset_0_-1.5px_0_var(--border)]',
        className,
      )}
      {...props}
    />
  );
}

/**
 * In the last row of its parent the cell drops its rule, which needs the group name set by
 * TableRow.
 */
export function TableCell({ className, ...props }: ComponentProps<'td'>) {
  return (
    <td
      className={cn(
        'px-3 py-2 align-middle shadow-[inset_0_-1px_0_var(--border)] group-last/row:shadow-none',
        className,
      )}
      {...props}
    />
  );
}
