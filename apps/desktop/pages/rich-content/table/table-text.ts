import { formatCellValue, withoutResidue } from '@ostral/core/tables/cell-format';
import { cellOf, displayText } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { exportedValue } from '@ostral/core/tables/workbook-value';
import { toCsvField, withoutFormula, writesCommas } from '@ostral/core/text/csv-field';

const cellText = ({ key, type }: DataTableColumn, row: DataTableRow) =>
  displayText(withoutResidue(cellOf(row, key), type));

export function cellsToMarkdown(head: readonly string[], rows: readonly (readonly string[])[]): string {
  const escapeCell = (text: string) => text.replaceAll('|', '\\|').replace(/\r?\n|\r/g, '<br>');
  const [header = [], ...body] = [head, ...rows].map((cells) => cells.map(escapeCell));
  return [header, head.map(() => '---'), ...body].map((cells) => `| ${cells.join(' | ')} |`).join('\n');
}

/** To be read, so with the currencies and percents of the table. */
export function tableToMarkdown(columns: DataTableColumn[], rows: DataTableRow[]): string {
  return cellsToMarkdown(
    columns.map(({ label }) => label),
    rows.map((row) =>
      columns.map((column) => formatCellValue(cellOf(row, column.key), column.type, column).text),
    ),
  );
}

/**
 * RFC 4180, led by a line of the labels. Where numbers have commas, these have them too, and the cells semicolons between
 * them, as spreadsheets there expect: they would read 0.195 as 195.
 */
export function tableToCsv(
  columns: DataTableColumn[],
  rows: DataTableRow[],
  hasCommas = writesCommas(),
): string {
  const cells = rows.map((row) =>
    columns.map((column) => {
      const text = cellText(column, row);
      const isNumber = typeof exportedValue(column, row) === 'number';
      return hasCommas && isNumber ? text.replace('.', ',') : text;
    }),
  );
  return [columns.map(({ label }) => label), ...cells]
    .map((texts) => texts.map((text) => toCsvField(withoutFormula(text))).join(hasCommas ? ';' : ','))
    .join('\r\n');
}
