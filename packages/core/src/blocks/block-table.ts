import { PERCENT_UNIT, parseChartSpec } from '../charts/chart-spec';
import { formatCellValue, formatNumber, formatSpreadsheetCell, percentText } from '../tables/cell-format';
import { cellOf, displayText } from '../tables/cell-value';
import {
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
  type TableKind,
} from '../tables/data-table-spec';
import { type CopiedCellFormat, copiedCellFormat } from '../tables/workbook-value';

export interface BlockTable {
  title?: string;
  head: string[];
  rows: string[][];
  /** Of the cells of the rows, where the table's columns say what they hold. */
  formats?: CopiedCellFormat[][];
}

function readChart(code: string): BlockTable | undefined {
  const chart = parseChartSpec(code);
  if (!chart) return undefined;
  const { title, xAxis, series, data } = chart;
  const { unit } = chart.yAxis;
  const isPercent = unit === PERCENT_UNIT;
  function format(value: unknown): string {
    if (typeof value !== 'number') return displayText(value);
    return isPercent ? percentText(value) : formatNumber(value);
  }
  return {
    title,
    head: [
      xAxis.label || xAxis.key,
      ...series.map(({ label }) => (unit && !isPercent ? `${label} (${unit})` : label)),
    ],
    // A year on the first axis is a name.
    rows: data.map((row) => [
      displayText(cellOf(row, xAxis.key)),
      ...series.map(({ key }) => format(cellOf(row, key))),
    ]),
  };
}

function readTable(code: string, kind: TableKind, file: string | undefined): BlockTable | undefined {
  const rowsOfFile = file === undefined ? undefined : parseDataTableFile(file, kind);
  const table = resolveDataTable(parseDataTableSpec(code), rowsOfFile);
  if (!table) return undefined;
  const format = kind === 'spreadsheet' ? formatSpreadsheetCell : formatCellValue;
  const { title, filename, sheetName, columns, rows } = table;
  return {
    title: title || filename || sheetName,
    head: columns.map(({ label }) => label),
    rows: rows.map((row) =>
      columns.map((column) => format(cellOf(row, column.key), column.type, column).text),
    ),
    formats: rows.map((row) => columns.map((column) => copiedCellFormat(column, row))),
  };
}

/**
 * The data of a block that the application draws as a table or a chart. `file` is what the file holds from which the
 * block takes its rows. Throws when that is no table.
 */
export function readBlockTable(language: string, code: string, file?: string): BlockTable | undefined {
  if (language === 'chart') return readChart(code);
  return language === 'datatable' || language === 'spreadsheet' ? readTable(code, language, file) : undefined;
}
