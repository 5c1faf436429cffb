import { PERCENT_UNIT, parseChartSpec } from '@ostral/core/charts/chart-spec';
import {
  formatCellValue,
  formatNumber,
  formatSpreadsheetCell,
  percentText,
} from '@ostral/core/tables/cell-format';
import { cellOf, displayText } from '@ostral/core/tables/cell-value';
import { parseDataTableSpec } from '@ostral/core/tables/data-table-spec';

interface SharedTable {
  title?: string;
  head: string[];
  rows: string[][];
}

function readChart(code: string): SharedTable | undefined {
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

function readTable(code: string, format: typeof formatCellValue): SharedTable | undefined {
  const table = parseDataTableSpec(code);
  if (!table) return undefined;
  const { title, filename, sheetName, columns, rows } = table;
  return {
    title: title || filename || sheetName,
    head: columns.map(({ label }) => label),
    rows: rows.map((row) =>
      columns.map((column) => format(cellOf(row, column.key), column.type, column).text),
    ),
  };
}

/** The data of a block that the application draws as a table or a chart. */
export function readSharedTable(language: string, code: string): SharedTable | undefined {
  if (language === 'chart') return readChart(code);
  if (language === 'datatable') return readTable(code, formatCellValue);
  return language === 'spreadsheet' ? readTable(code, formatSpreadsheetCell) : undefined;
}
