/*
 * Draws a table like a worksheet: a ruler of column letters, then the labels as row 1, then the
 * data under running numbers. WindowedTable gets the head, the row count and callbacks that draw
 * or copy a row by its index, so nothing here loops over the rows. The drawn cell and the copied
 * one both take their text from formatSpreadsheetCell and their format from copiedCellFormat, and
 * a change to one path has to be made to the other.
 */
import { formatSpreadsheetCell, isNumericColumnType, looksNumeric } from '@ostral/core/tables/cell-format';
import { cellOf } from '@ostral/core/tables/cell-value';
import type { DataTableData, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { copiedCellFormat } from '@ostral/core/tables/workbook-value';
import { cn } from '../../ui/cn';
import { CellContent } from './cell-content';
import { columnLetters } from './column-letters';
import { WindowedTable } from './windowed-table';

const CELL = 'border-b border-l px-3';
const RULER = 'select-none border-b bg-foreground/3 text-center font-normal text-2xs text-muted-foreground';

/**
 * Without children it is the blank corner to the left of the letters.
 */
function RowNumber({ children }: { children?: number }) {
  return <td className={cn(RULER, 'w-10 min-w-10 px-2 font-mono')}>{children}</td>;
}

/** Laid out like the exported worksheet: the labels are row 1, and the data starts at row 2. */
export function SpreadsheetGrid({ data, inline }: { data: DataTableData; inline?: boolean }) {
  const { columns, rows } = data;

  // WindowedTable also gets this function bare. A call with the row alone takes the number of the
  // last data row, the highest on the ruler: 3 rows give 4.
  function renderCells(row: DataTableRow, rowNumber = rows.length + 1) {
    return (
      <>
        <RowNumber>{rowNumber}</RowNumber>
        {columns.map((column) => {
          const { key, type } = column;
          const value = cellOf(row, key);
          // The value counts as well as the type, so a figure in a text column goes to the right
          // while its label, which goes by type alone, stays left.
          const numeric = isNumericColumnType(type) || looksNumeric(value);
          return (
            <td
              key={key}
              {...copiedCellFormat(column, row)}
              className={cn(CELL, numeric && 'text-right', type === 'formula' && 'text-info-text')}
            >
              <CellContent {...formatSpreadsheetCell(value, type, column)} />
            </td>
          );
        })}
      </>
    );
  }

  const head = (
    <>
      <tr className="h-6 select-none">
        <RowNumber />
        {columns.map(({ key }, index) => (
          <td key={key} className={cn(RULER, 'border-l')}>
            {columnLetters(index)}
          </td>
        ))}
      </tr>
      <tr className="h-8">
        <RowNumber>{1}</RowNumber>
        {columns.map(({ key, label, type }) => (
          <th
            key={key}
            scope="col"
            className={cn(CELL, 'font-semibold', isNumericColumnType(type) ? 'text-right' : 'text-left')}
          >
            {label}
          </th>
        ))}
      </tr>
    </>
  );

  return (
    <WindowedTable
      data={data}
      inline={inline}
      head={head}
      rowCount={rows.length}
      renderRow={(index) => renderCells(rows[index] ?? {}, index + 2)}
      renderCells={renderCells}
      copyRow={(index) =>
        columns.map((column) => {
          // An index without a row gives an empty one, so cellOf is not handed undefined.
          const row = rows[index] ?? {};
          const { text } = formatSpreadsheetCell(cellOf(row, column.key), column.type, column);
          return { ...copiedCellFormat(column, row), text };
        })
      }
    />
  );
}
