import { cellOf, displayText } from '@ostral/core/tables/cell-value';
import type { DataTableData, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { Fragment, memo, type ReactNode, useMemo } from 'react';
import { useSoughtText } from '../../stores/app/sought-text-store';
import { cn } from '../../ui/cn';
import { useCopiedForm } from '../copied-selection';
import { useScrollFadeMask } from '../frame/use-scroll-fade-mask';
import { type CopiedCell, drawCopiedRows } from './copied-cells';

const ROW_HEIGHT = 32;

/** Up to this many rows are all in the page, where they can be selected and searched. */
const MAX_UNWINDOWED_ROWS = 200;

/** A single letter stands in nearly all rows, and whoever has typed it goes on. */
const MAX_SOUGHT_ROWS = 1000;

function textLength(value: unknown): number {
  return displayText(typeof value === 'number' ? Math.trunc(value) : value).length;
}

/** A row made of each column's longest cell. */
function widestRow({ columns, rows }: DataTableData): DataTableRow {
  const longest = (key: string) =>
    rows.map((row) => cellOf(row, key)).reduce((a, b) => (textLength(b) > textLength(a) ? b : a), undefined);
  return Object.fromEntries(columns.map(({ key }) => [key, longest(key)]));
}

/**
 * Without them the selection would be cut short as soon as one of its ends is scrolled out of view. A click puts both into a
 * row, from which Shift and another click select.
 */
function rowsAtSelectionEnds(table: Element | null, rowCount: number): number[] {
  const selection = getSelection();
  if (!table || !selection) return [];
  const rows = [selection.anchorNode, selection.focusNode].flatMap((node) => {
    const row = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('[data-row]');
    return row && table.contains(row) ? Number(row.dataset.row) : [];
  });
  // A filter may just have left fewer.
  return rows.filter((row) => row < rowCount);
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
  /** What those of the body's row at an index hold. */
  copyRow: (index: number) => CopiedCell[];
}

/** Stays as it is while the table scrolls, since find in page can have a thousand of them drawn. */
const Row = memo(function Row({
  index,
  renderRow,
}: Pick<WindowedTableProps, 'renderRow'> & { index: number }) {
  return (
    <tr
      data-row={index}
      className="hover:bg-foreground/3 last:[&>td]:border-b-0"
      style={{ height: ROW_HEIGHT }}
    >
      {renderRow(index)}
    </tr>
  );
});

/** A scrolling table with a fixed head. Of a long body it draws only the rows in view, but others are copied and found too. */
export function WindowedTable({
  data,
  inline,
  head,
  rowCount,
  renderRow,
  renderCells,
  copyRow,
}: WindowedTableProps) {
  const { scrollRef, maskImage } = useScrollFadeMask();
  const windowed = rowCount > MAX_UNWINDOWED_ROWS;
  const sought = useSoughtText(({ pattern }) => (windowed ? pattern : null));
  const soughtRows = useMemo(
    () =>
      sought
        ? [...Array(rowCount).keys()]
            .filter((index) => copyRow(index).some(({ text }) => sought.test(text)))
            .slice(0, MAX_SOUGHT_ROWS)
        : [],
    [sought, rowCount, copyRow],
  );
  const inView = useVirtualizer({
    count: rowCount,
    enabled: windowed,
    getScrollElement: () => scrollRef.current,
    estimateSize: () => ROW_HEIGHT,
    initialRect: { width: 0, height: 400 },
    overscan: 16,
    rangeExtractor: (range) =>
      [
        ...new Set([
          ...defaultRangeExtractor(range),
          ...rowsAtSelectionEnds(scrollRef.current, rowCount),
          ...soughtRows,
        ]),
      ].sort((one, other) => one - other),
  }).getVirtualItems();
  const widest = useMemo(() => (windowed ? widestRow(data) : undefined), [windowed, data]);
  const indexes = windowed ? inView.map(({ index }) => index) : [...Array(rowCount).keys()];

  const rowsAsCopied = useCopiedForm(({ dataset }) => {
    const [from = 0, to = 0] = dataset.gap?.split('-').map(Number) ?? [];
    const { rows } = drawCopiedRows(Array.from({ length: to - from }, (_, row) => copyRow(from + row)));
    const part = new DocumentFragment();
    part.append(...rows);
    return part;
  });

  return (
    <div
      ref={scrollRef}
      className={cn('min-h-0 overflow-auto [overflow-anchor:none]', inline && 'max-h-100')}
      style={{ maskImage: inline ? maskImage : undefined }}
    >
      <table className="min-w-full border-separate border-spacing-0 whitespace-nowrap text-sm tabular-nums">
        <thead className="sticky top-0 z-local bg-foreground-2">{head}</thead>
        <tbody>
          {[...indexes, rowCount].map((index, place) => {
            const from = (indexes[place - 1] ?? -1) + 1;
            return (
              <Fragment key={index}>
                {from < index && (
                  <tr
                    data-gap={`${from}-${index}`}
                    data-copied-as={rowsAsCopied}
                    className="select-none"
                    style={{ height: (index - from) * ROW_HEIGHT }}
                  />
                )}
                {index < rowCount && <Row index={index} renderRow={renderRow} />}
              </Fragment>
            );
          })}
          {/* Takes no room, but keeps the columns from changing width as other rows scroll in. */}
          {widest && <tr className="collapse select-none">{renderCells(widest)}</tr>}
        </tbody>
      </table>
    </div>
  );
}
