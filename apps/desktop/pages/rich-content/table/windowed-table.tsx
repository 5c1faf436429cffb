import { cellOf, displayText } from '@ostral/core/tables/cell-value';
import type { DataTableData, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useMemo } from 'react';
import { cn } from '../../ui/cn';
import { useScrollFadeMask } from '../frame/use-scroll-fade-mask';

const ROW_HEIGHT = 32;

/** Up to this many rows are all in the page, where they can be selected and searched. */
const MAX_UNWINDOWED_ROWS = 200;

function textLength(value: unknown): number {
  return displayText(typeof value === 'number' ? Math.trunc(value) : value).length;
}

/** A row made of each column's longest cell. */
function widestRow({ columns, rows }: DataTableData): DataTableRow {
  const longest = (key: string) =>
    rows.map((row) => cellOf(row, key)).reduce((a, b) => (textLength(b) > textLength(a) ? b : a), undefined);
  return Object.fromEntries(columns.map(({ key }) => [key, longest(key)]));
}

interface WindowedTableProps {
  data: DataTableData;
  /** In a message the table has a height limit and fades at its sides; elsewhere its parent limits it. */
  inline?: boolean;
  head: ReactNode;
  rowCount: number;
  /** The cells of the body's row at an index. */
  renderRow: (index: number) => ReactNode;
  /** The cells of any row of data. */
  renderCells: (row: DataTableRow) => ReactNode;
}

/** A scrolling table with a fixed head. Of a long body it draws only the rows in view. */
export function WindowedTable({ data, inline, head, rowCount, renderRow, renderCells }: WindowedTableProps) {
  const { scrollRef, maskImage } = useScrollFadeMask();
  const windowed = rowCount > MAX_UNWINDOWED_ROWS;
  const inView = useVirtualizer({
    count: rowCount,
    enabled: windowed,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => ROW_HEIGHT,
    initialRect: { width: 0, height: 400 },
    overscan: 16,
  }).getVirtualItems();
  const widest = useMemo(() => (windowed ? widestRow(data) : undefined), [windowed, data]);
  const indexes = windowed ? inView.map(({ index }) => index) : [...Array(rowCount).keys()];
  const rowsAbove = indexes[0] ?? 0;

  return (
    <div
      ref={scrollRef}
      className={cn('min-h-0 overflow-auto [overflow-anchor:none]', inline && 'max-h-100')}
      style={{ maskImage: inline ? maskImage : undefined }}
    >
      <table className="min-w-full border-separate border-spacing-0 whitespace-nowrap text-sm tabular-nums">
        <thead className="sticky top-0 z-local bg-foreground-2">{head}</thead>
        <tbody>
          {windowed && <tr style={{ height: rowsAbove * ROW_HEIGHT }} />}
          {indexes.map((index) => (
            <tr
              key={index}
              className="hover:bg-foreground/3 last:[&>td]:border-b-0"
              style={{ height: ROW_HEIGHT }}
            >
              {renderRow(index)}
            </tr>
          ))}
          {windowed && <tr style={{ height: (rowCount - rowsAbove - indexes.length) * ROW_HEIGHT }} />}
          {/* Takes no room, but keeps the columns from changing width as other rows scroll in. */}
          {widest && <tr className="collapse">{renderCells(widest)}</tr>}
        </tbody>
      </table>
    </div>
  );
}
