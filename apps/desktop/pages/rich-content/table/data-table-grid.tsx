/*
 * Draws the rows of a data table, flat or under group headings, inside a windowed table. Sort,
 * grouping and collapsed groups live in the controller passed as `table`: headers and headings
 * call its handlers, and the grid draws the rows it hands back. Rows and headings are flattened
 * into one list of lines, and drawing and copying both look a line up there by its index.
 */
import { cellAlignment, formatCellValue } from '@ostral/core/tables/cell-format';
import { cellOf } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { copiedCellFormat } from '@ostral/core/tables/workbook-value';
import { ChevronRight } from 'lucide-react';
import { useMemo } from 'react';
import { cn } from '../../ui/cn';
import { CellContent } from './cell-content';
import type { TableGroup } from './group-rows';
import { SortIndicator } from './sort-indicator';
import type { DataTableController } from './use-data-table-controller';
import { WindowedTable } from './windowed-table';

/**
 * The two are told apart by which key is present, so a line must not have both.
 */
type BodyLine = { row: DataTableRow } | { heading: TableGroup };

const ALIGNMENTS = {
  left: 'justify-start text-left',
  center: 'justify-center text-center',
  right: 'justify-end text-right',
};
const ARIA_SORT = { asc: 'ascending', desc: 'descending' } as const;
const CELL_BUTTON = 'focus-ring -outline-offset-2 flex w-full items-center gap-1 px-3 font-medium text-xs';

function ColumnHeader({
  column: { key, label, type, align },
  table,
}: {
  column: DataTableColumn;
  table: DataTableController;
}) {
  // Other columns get undefined, which leaves out `aria-sort` and shows the neutral glyph.
  const dir = table.sort.key === key ? table.sort.dir : undefined;
  return (
    <th scope="col" aria-sort={dir && ARIA_SORT[dir]} className="border-b p-0">
      <button
        type="button"
        className={cn(
          CELL_BUTTON,
          'h-8 text-muted-foreground hover:text-foreground',
          ALIGNMENTS[cellAlignment(type, align)],
        )}
        data-stepper
        onClick={() => table.handleSort(key)}
      >
        {label}
        <SortIndicator dir={dir} />
      </button>
    </th>
  );
}

function GroupHeading({
  heading: { value, rows },
  table,
}: {
  heading: TableGroup;
  table: DataTableController;
}) {
  // The set holds the closed groups by label, so a group that is not in it is open.
  const open = !table.group.collapsed.has(value);
  return (
    <td colSpan={table.data.columns.length} className="border-b bg-foreground/3 p-0">
      <button
        type="button"
        aria-expanded={open}
        className={cn(CELL_BUTTON, 'h-7.5')}
        onClick={() => table.toggleCollapsed(value)}
      >
        <ChevronRight
          className={cn('size-3 text-muted-foreground transition-transform', open && 'rotate-90')}
        />
        {table.groupColumnLabel}: {value}{' '}
        <span className="font-normal text-muted-foreground">({rows.length})</span>
      </button>
    </td>
  );
}

export function DataTableGrid({ table, inline }: { table: DataTableController; inline?: boolean }) {
  const { data, processedRows, groupedData, group } = table;
  const lines = useMemo((): BodyLine[] => {
    const rowLines = (rows: DataTableRow[]) => rows.map((row) => ({ row }));
    if (!groupedData) return rowLines(processedRows);
    // A collapsed group adds its heading alone. Groups of two rows and one row, the first
    // collapsed, make three lines: heading, heading, row.
    return groupedData.flatMap((heading) => [
      { heading },
      ...(group.collapsed.has(heading.value) ? [] : rowLines(heading.rows)),
    ]);
  }, [processedRows, groupedData, group.collapsed]);

  // Both the drawn cell and the copied one take their text from here, so the two cannot differ.
  const displayOf = (row: DataTableRow, column: DataTableColumn) =>
    formatCellValue(cellOf(row, column.key), column.type, column);

  // The copy format is spread onto the cell as attributes. `copyRow` gives the same format with
  // its text, so a row is described alike whether it is copied from the page or from data.
  function renderCells(row: DataTableRow) {
    return data.columns.map((column) => {
      const { key, type, align } = column;
      return (
        <td
          key={key}
          {...copiedCellFormat(column, row)}
          className={cn('border-border/60 border-b px-3', ALIGNMENTS[cellAlignment(type, align)])}
        >
          <CellContent {...displayOf(row, column)} />
        </td>
      );
    });
  }

  // Gives as data what `renderRow` gives as elements. A heading becomes a single cell, such as
  // "Stage: won (2)".
  function copyRow(index: number) {
    const line = lines[index];
    if (line && 'heading' in line) {
      const { value, rows } = line.heading;
      return [{ text: `${table.groupColumnLabel}: ${value} (${rows.length})` }];
    }
    // The one line of an empty table has no entry in `lines`. An empty row stands in for it, so
    // the copy still has a cell for each column.
    const { row = {} } = line ?? {};
    return data.columns.map((column) => ({
      ...copiedCellFormat(column, row),
      text: displayOf(row, column).text,
    }));
  }

  function renderRow(index: number) {
    const line = lines[index];
    if (line)
      return 'row' in line ? renderCells(line.row) : <GroupHeading heading={line.heading} table={table} />;
    // Reached when the index has no line, as in an ungrouped table without rows.
    return (
      <td colSpan={data.columns.length} className="py-6 text-center text-muted-foreground">
        No rows
      </td>
    );
  }

  // An ungrouped table reports at least one row, or "No rows" would have no line to be drawn in.
  return (
    <WindowedTable
      data={data}
      inline={inline}
      head={
        <tr>
          {data.columns.map((column) => (
            <ColumnHeader key={column.key} column={column} table={table} />
          ))}
        </tr>
      }
      rowCount={groupedData ? lines.length : Math.max(lines.length, 1)}
      renderRow={renderRow}
      renderCells={renderCells}
      copyRow={copyRow}
    />
  );
}
