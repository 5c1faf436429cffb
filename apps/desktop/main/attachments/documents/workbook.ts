import { type CellObject, read, SSF, type WorkSheet } from '@e965/xlsx';
import { markdownTable } from './markdown-table';

const ERROR_TEXTS = new Map<unknown, string>([
  [0x00, '#NULL!'],
  [0x07, '#DIV/0!'],
  [0x0f, '#VALUE!'],
  [0x17, '#REF!'],
  [0x1d, '#NAME?'],
  [0x24, '#NUM!'],
  [0x2a, '#N/A'],
]);

const ELAPSED_TIME = /\[[hms]+\]/i;
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** A day, a time of day or both, as their number says. */
function dateText(value: number, format: string, date1904: boolean): string {
  const date = SSF.parse_date_code(value, { date1904 });
  if (!date || ELAPSED_TIME.test(format)) return SSF.format(format, value);
  const day = value < 1 ? '' : [date.y, twoDigits(date.m), twoDigits(date.d)].join('-');
  const time = value % 1 ? [date.H, date.M, date.S].map(twoDigits).join(':') : '';
  return [day, time].filter(Boolean).join('T');
}

/** A script that writes a formula stores no result, which makes the cell a stub. */
const hasResult = ({ t: type, v: value }: CellObject) => type !== 'z' && value !== undefined && value !== '';

function cellText(cell: CellObject, date1904: boolean): string {
  const { t: type, v: value, f: formula, z: format } = cell;
  if (formula && !hasResult(cell)) return `=${formula}`;
  if (type === 'e') return ERROR_TEXTS.get(value) ?? '#ERROR!';
  if (typeof value === 'number' && typeof format === 'string' && SSF.is_date(format))
    return dateText(value, format, date1904);
  return String(value ?? '');
}

/** An agent that takes results for all there is writes them in place of the formulas. */
const FORMULA_NOTE =
  'Formulas are shown here by their results, and empty rows and columns are left out. To change the workbook, change the file itself and keep its formulas.';

const hidesFormula = (sheet: WorkSheet) =>
  sheet['!data']?.some((cells) => cells?.some((cell) => cell.f && hasResult(cell)));

/** Only the rows and columns that hold something: one stray value can stand a million rows below the rest. */
function sheetToMarkdown(name: string, sheet: WorkSheet | undefined, date1904: boolean): string[] {
  const rows: Map<number, string>[] = [];
  const columns = new Set<number>();
  // The arrays have gaps, which forEach passes over.
  sheet?.['!data']?.forEach((cells) => {
    const row = new Map<number, string>();
    cells?.forEach((cell, column) => {
      const text = cellText(cell, date1904);
      if (text === '') return;
      row.set(column, text);
      columns.add(column);
    });
    if (row.size > 0) rows.push(row);
  });
  const order = [...columns].sort((a, b) => a - b);
  const table = markdownTable(rows.map((row) => order.map((column) => row.get(column))));
  return table ? [`## ${name}\n\n${table}`] : [];
}

/** One table for each sheet that has content, with the cells' values rather than their displayed text. */
export function xlsxToMarkdown(bytes: Buffer): string {
  const { SheetNames, Sheets, Workbook } = read(bytes, {
    type: 'buffer',
    dense: true,
    cellNF: true,
    cellText: false,
    cellHTML: false,
    sheetStubs: true,
  });
  const date1904 = Workbook?.WBProps?.date1904 === true;
  const tables = SheetNames.flatMap((name) => sheetToMarkdown(name, Sheets[name], date1904));
  return [...(Object.values(Sheets).some(hidesFormula) ? [FORMULA_NOTE] : []), ...tables].join('\n\n');
}
