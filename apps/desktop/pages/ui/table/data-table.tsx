/*
 * Draws a table from column definitions and rows. The options go to useDataTable, which holds
 * sorting, filters, sizes and paging; each render reads the resulting rows and sizes back from the
 * table model and hands the headers and cells to flexRender. Header buttons, resize handles and
 * the pager write only to that model, and the state change brings the next render. Header and body
 * cells take their widths from the same helper, so a column keeps one width rule from top to
 * bottom.
 */
import {
  type Column,
  type ColumnSizingState,
  flexRender,
  type Header,
  type Table as TableModel,
} from '@tanstack/react-table';
import type { CSSProperties, MouseEvent, ReactNode, TouchEvent } from 'react';
import { flushSync } from 'react-dom';
import { Button } from '../button';
import { cn } from '../cn';
import { Table, TableCell, TableHead, TableRow } from './table';
import { type DataTableOptions, useDataTable } from './use-data-table';

export interface DataTableProps<Row> extends DataTableOptions<Row> {
  className?: string;
  /**
   * Stands in one row across the table when no row is left, whether the data is empty or a filter
   * removed everything.
   */
  emptyContent?: ReactNode;
  noBorder?: boolean;
  /**
   * For a parent that already provides the horizontal scroll box.
   */
  noWrapper?: boolean;
}

const ARIA_SORT = { asc: 'ascending', desc: 'descending' } as const;

/** The browser sizes a column until the user has resized it. */
function columnStyle<Row>(column: Column<Row>, sizing: ColumnSizingState): CSSProperties {
  const { minSize, meta } = column.columnDef;
  const naturalWidth = meta?.fillWidth ? '100%' : undefined;
  // A column with an entry of 180 in the sizing state gets 180 pixels, held by the table within
  // the column's size limits. Without an entry, getSize would answer a default number, so the test
  // on the entry leaves the width to the browser, or to 100% for a fillWidth column.
  return {
    width: column.id in sizing ? column.getSize() : naturalWidth,
    minWidth: minSize,
    maxWidth: meta?.maxWidth,
  };
}

/**
 * Sits on the right edge of its header cell, whose sticky position makes it the box that the
 * absolute placement refers to.
 */
function ResizeHandle<Row>({ header }: { header: Header<Row, unknown> }) {
  const { column, getContext, getResizeHandler } = header;
  const title = column.columnDef.header;

  /** The drag goes on from the width that the column has, which the browser chose unless the user did. */
  function startResizing(event: MouseEvent | TouchEvent) {
    // The parent is the header cell, so the handle has to stay its direct child.
    const width = event.currentTarget.parentElement?.offsetWidth;
    // The resize handler takes its starting size from the table state at the moment it is called.
    // The measured width must therefore be stored and rendered first, which flushSync forces;
    // otherwise a column drawn 320 wide would jump to its default size when the drag begins.
    if (width)
      flushSync(() => getContext().table.setColumnSizing((sizes) => ({ ...sizes, [column.id]: width })));
    getResizeHandler()(event);
  }

  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`Resize ${typeof title === 'string' ? title : 'column'}`}
      className={cn(
        'absolute inset-y-0 right-0 w-1 cursor-col-resize touch-none select-none',
        column.getIsResizing() ? 'bg-accent' : 'bg-foreground/20 opacity-0 hover:opacity-100',
      )}
      onMouseDown={startResizing}
      onTouchStart={startResizing}
    />
  );
}

/**
 * The total counts the rows that pass the filters, on all pages. With 120 such rows and a page
 * size of 50 it reads "120 total" and "Page 1 of 3", as pageIndex starts at zero.
 */
function PageFooter<Row>({ table }: { table: TableModel<Row> }) {
  return (
    <div className="flex items-center gap-3 border-t px-3 py-2 text-muted-foreground text-xs tabular-nums">
      <span className="flex-1">{table.getFilteredRowModel().rows.length} total</span>
      <Button
        variant="outline"
        size="sm"
        className="text-foreground"
        disabled={!table.getCanPreviousPage()}
        data-stepper
        onClick={() => table.previousPage()}
      >
        Previous
      </Button>
      <span>
        Page {table.getState().pagination.pageIndex + 1} of {table.getPageCount()}
      </span>
      <Button
        variant="outline"
        size="sm"
        className="text-foreground"
        disabled={!table.getCanNextPage()}
        data-stepper
        onClick={() => table.nextPage()}
      >
        Next
      </Button>
    </div>
  );
}

export function DataTable<Row>({
  className,
  emptyContent = 'No results.',
  noBorder,
  noWrapper,
  ...options
}: DataTableProps<Row>) {
  const table = useDataTable(options);
  // These rows are already filtered, sorted, expanded and cut to the current page.
  const { rows } = table.getRowModel();
  const { columnSizing } = table.getState();

  return (
    <div className={cn('w-full', !noBorder && 'overflow-hidden rounded-lg border', className)}>
      <Table noWrapper={noWrapper}>
        <thead>
          {table.getHeaderGroups().map((group) => (
            <tr key={group.id}>
              {group.headers.map((header) => {
                // False for an unsorted column, which then gets no aria-sort at all.
                const sorted = header.column.getIsSorted();
                return (
                  <TableHead
                    key={header.id}
                    colSpan={header.colSpan}
                    aria-sort={sorted ? ARIA_SORT[sorted] : undefined}
                    style={columnStyle(header.column, columnSizing)}
                  >
                    {!header.isPlaceholder && flexRender(header.column.columnDef.header, header.getContext())}
                    {header.column.getCanResize() && <ResizeHandle header={header} />}
                  </TableHead>
                );
              })}
            </tr>
          ))}
        </thead>
        <tbody>
          {rows.map((row) => (
            <TableRow key={row.id} data-state={row.getIsSelected() ? 'selected' : undefined}>
              {row.getVisibleCells().map((cell) => (
                <TableCell
                  key={cell.id}
                  className={cn(cell.column.columnDef.meta?.truncate && 'truncate')}
                  style={columnStyle(cell.column, columnSizing)}
                >
                  {flexRender(cell.column.columnDef.cell, cell.getContext())}
                </TableCell>
              ))}
            </TableRow>
          ))}
          {rows.length === 0 && (
            <TableRow>
              <TableCell colSpan={options.columns.length} className="h-24 text-center text-muted-foreground">
                {emptyContent}
              </TableCell>
            </TableRow>
          )}
        </tbody>
      </Table>
      {options.pagination && table.getPageCount() > 1 && <PageFooter table={table} />}
    </div>
  );
}

/**
 * An unsorted column goes to ascending, ascending to descending, and descending back to ascending.
 * Because the direction is passed explicitly, a click never clears the sorting. The negative
 * margin and the extra 1.5rem of width cancel the 0.75rem padding on both sides of the header
 * cell, so the whole width can be pressed.
 */
export function SortableColumnHeader<Row>({
  column,
  title,
  className,
}: {
  column: Column<Row>;
  title: ReactNode;
  className?: string;
}) {
  return (
    <Button
      variant="ghost"
      className={cn(
        '-mx-3 flex h-8.5 w-[calc(100%+1.5rem)] justify-start rounded-none px-3 text-xs ring-inset',
        className,
      )}
      data-stepper
      onClick={() => column.toggleSorting(column.getIsSorted() === 'asc')}
    >
      {title}
    </Button>
  );
}
