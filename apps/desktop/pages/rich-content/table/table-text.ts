import { withoutResidue } from '@ostral/core/tables/cell-format';
import { cellOf, displayText } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { toCsvField, withoutFormula } from '@ostral/core/text/csv-field';

function cellTexts(columns: DataTableColumn[], rows: DataTableRow[]): string[][] {
  return rows.map((row) =>
    columns.map(({ key, type }) => displayText(withoutResidue(cellOf(row, key), type))),
  );
}

export function cellsToMarkdown(head: readonly string[], rows: readonly (readonly string[])[]): string {
  const escapeCell = (text: string) => text.replaceAll('|', '\\|').replace(/\r?\n|\r/g, '<br>');
  const [header = [], ...body] = [head, ...rows].map((cells) => cells.map(escapeCell));
  return [header, head.map(() => '---'), ...body].map((cells) => `| ${cells.join(' | ')} |`).join('\n');
}

export function tableToMarkdown(columns: DataTableColumn[], rows: DataTableRow[]): string {
  return cellsToMarkdown(
    columns.map(({ label }) => label),
    cellTexts(columns, rows),
  );
}

/** RFC 4180, led by a line of the labels. */
export function tableToCsv(columns: DataTableColumn[], rows: DataTableRow[]): string {
  return [columns.map(({ label }) => label), ...cellTexts(columns, rows)]
    .map((cells) => cells.map((text) => toCsvField(withoutFormula(text))).join(','))
    .join('\r\n');
}
