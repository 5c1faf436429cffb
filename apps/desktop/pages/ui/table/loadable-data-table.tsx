/*
 * Shows a spinner, an error text or a DataTable, in that order of precedence: while loading, an
 * earlier error stays hidden, and an error hides the rows. The frame and wrapper of the inner
 * table are turned off, because the boxes here do the scrolling.
 */
import type { ReactNode } from 'react';
import { cn } from '../cn';
import { Spinner } from '../spinner';
import { DataTable, type DataTableProps } from './data-table';

interface LoadableDataTableProps<Row>
  extends Pick<DataTableProps<Row>, 'columns' | 'data' | 'emptyContent' | 'getSubRows' | 'className'> {
  loading?: boolean;
  error?: string | null;
  maxHeight?: number | string;
  /** Stays in the top right corner while the rows scroll under it. */
  floatingAction?: ReactNode;
}

/**
 * Compared with the whole error text, so any other wording is shown as it came.
 */
const NEEDS_AUTHENTICATION = 'Source requires authentication';

export function LoadableDataTable<Row>({
  loading,
  error,
  maxHeight,
  floatingAction,
  className,
  ...table
}: LoadableDataTableProps<Row>) {
  if (loading) {
    return (
      <div className="flex justify-center py-12 text-lg text-muted-foreground">
        <Spinner />
      </div>
    );
  }
  if (error) {
    return (
      <p className="px-4 py-6 text-muted-foreground text-sm">
        {error === NEEDS_AUTHENTICATION
          ? 'Authenticate with this connected app to view available data'
          : error}
      </p>
    );
  }
  // Without maxHeight the box grows with its rows. The floating action has zero height, so it
  // pushes no row down.
  return (
    <div
      className={cn(maxHeight !== undefined && 'overflow-y-auto overflow-x-hidden', className)}
      style={{ maxHeight }}
    >
      {floatingAction && <div className="sticky top-2.5 z-sticky float-right mr-2 h-0">{floatingAction}</div>}
      <div className="w-full overflow-x-auto">
        <DataTable noBorder noWrapper {...table} />
      </div>
    </div>
  );
}
