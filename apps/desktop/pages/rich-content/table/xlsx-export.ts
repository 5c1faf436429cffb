/*
 * Turns a table's columns and rows into a workbook with one sheet and hands it to the browser as a
 * download. The sheet is written as XML cell by cell, each column also gets an amount format
 * worked out from its rows, and `xlsxParts` wraps both into the files that are zipped. A cell
 * refers to its style by position alone, so the numbers picked here have to agree with the order
 * of the styles written there.
 */
import { badgeTone, coinDecimals, formatCellValue, moneyDecimals } from '@ostral/core/tables/cell-format';
import { cellOf, displayText, isEmpty, toNumber, toTruth } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { exportedValue, workbookValue } from '@ostral/core/tables/workbook-value';
import { withYearFirst } from '@ostral/core/tables/written-dates';
import { escapeXml } from '@ostral/core/text/escape-markup';
import { strToU8, zipSync } from 'fflate';
import { columnLetters } from './column-letters';
import { SPREADSHEET_NAMESPACE, XLSX_MEDIA_TYPE, XLSX_STYLE, XML_DECLARATION, xlsxParts } from './xlsx-parts';

const BADGE_STYLES = {
  success: XLSX_STYLE.BADGE_SUCCESS,
  destructive: XLSX_STYLE.BADGE_ERROR,
  muted: XLSX_STYLE.BADGE_DEFAULT,
};

/** One of these in a cell would make the whole workbook unreadable. */
const FORBIDDEN_IN_XML = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

/**
 * The forbidden characters go before the escaping, as no escape would make them legal.
 */
function xmlEscape(text: string): string {
  return escapeXml(text.replace(FORBIDDEN_IN_XML, ''));
}

/** As the table writes amounts: "€15.90" and "€0.0235", or "15,90 €" for a German. */
function amountFormat(column: DataTableColumn, rows: DataTableRow[]): string {
  const { currency = 'USD' } = column;
  // The most decimals that any fractional amount needs. Whole amounts ask for none, and neither do
  // values that are no number, which count as 0.
  const decimals = rows.reduce((most, row) => {
    const amount = toNumber(exportedValue(column, row)) ?? 0;
    return Number.isInteger(amount) ? most : Math.max(most, moneyDecimals(amount, currency));
  }, 0);
  // The floor of 1 makes sure that there is a fraction part to pad, even for a currency without
  // coin decimals. With 2 coin decimals and amounts that need 4, the minimum is 2, the fraction of
  // the formatted zero is "00", and padding makes it "00##".
  const minimumFractionDigits = Math.max(coinDecimals(currency), Math.min(decimals, 1));
  const parts = new Intl.NumberFormat(undefined, {
    style: 'currency',
    currency,
    minimumFractionDigits,
  }).formatToParts(0);
  // Formatting a zero shows where the locale puts sign and number, and each part is then swapped
  // for its format code. Codes are stored with "." and "," in any locale. Parts without an entry
  // are dropped, and a no-break space becomes a plain one.
  const codes: Partial<Record<Intl.NumberFormatPartTypes, (value: string) => string>> = {
    currency: (sign) => `[$${sign}]`,
    literal: (text) => (text.trim() ? '' : ' '),
    integer: () => '#,##0',
    decimal: () => '.',
    fraction: (zeros) => zeros.replace(/./gu, '0').padEnd(decimals, '#'),
  };
  return parts.map(({ type, value }) => codes[type]?.(value) ?? '').join('');
}

function xlsxCellStyle({ type, hasYears }: DataTableColumn, index: number, value: unknown): number {
  switch (type) {
    case 'currency':
      // `buildXlsx` makes a format for every column, not just for those with amounts, so the
      // column's index is the offset: the third column gets 13 + 2 = 15.
      return XLSX_STYLE.AMOUNT + index;
    case 'percent': {
      const fraction = toNumber(value);
      // Zero and values that are no number share the uncoloured style.
      if (!fraction) return XLSX_STYLE.PERCENT_ZERO;
      return fraction > 0 ? XLSX_STYLE.PERCENT_POS : XLSX_STYLE.PERCENT_NEG;
    }
    // Years stay without a number format, which would show 2024 as 2,024.
    case 'number':
    case 'formula':
      // The number format shows no decimals.
      return hasYears || (typeof value === 'number' && !Number.isInteger(value))
        ? XLSX_STYLE.DEFAULT
        : XLSX_STYLE.NUMBER;
    case 'boolean':
      return toTruth(value) ? XLSX_STYLE.BOOL_YES : XLSX_STYLE.BOOL_NO;
    case 'badge':
      return BADGE_STYLES[badgeTone(value)];
    default:
      return XLSX_STYLE.DEFAULT;
  }
}

/** A spreadsheet calls a workbook with a longer text damaged. */
const MAX_CELL_LENGTH = 32_767;

/**
 * A text of 32,768 characters is cut to 32,766, and the ellipsis brings it to the limit. `cellXml`
 * cuts before it escapes, so no entity can be split.
 */
function fitCell(text: string): string {
  return text.length > MAX_CELL_LENGTH ? `${text.slice(0, MAX_CELL_LENGTH - 1)}…` : text;
}

function cellXml(reference: string, style: number, content: string | number): string {
  // Style 0 is the default and needs no attribute.
  const start = `<c r="${reference}"${style ? ` s="${style}"` : ''}`;
  return typeof content === 'number'
    ? `${start} t="n"><v>${content}</v></c>`
    : `${start} t="inlineStr"><is><t xml:space="preserve">${xmlEscape(fitCell(content))}</t></is></c>`;
}

/**
 * Fractions of a second are accepted but not captured. Anything else after the time, such as a
 * zone, keeps the text from matching.
 */
const WRITTEN_MOMENT =
  /^([12]\d{3})-(\d\d?)-(\d\d?)(?:[T ,]+([01]?\d|2[0-3]):([0-5]\d)(?::([0-5]\d)(?:\.\d+)?)?)?$/;
/** Day 0 of a spreadsheet's calendar, which takes 1900 for a leap year. */
const DAY_ZERO = Date.UTC(1899, 11, 30);
/**
 * 1 March 1900. Counting from `DAY_ZERO` agrees with the spreadsheet only from here on, because it
 * puts a 29 February before this day.
 */
const FIRST_SOUND_DAY = 61;

/** As the spreadsheet counts days: a text would be left out, without a word, of the sums for a month. */
function dayNumber(value: unknown): number | undefined {
  const parts = WRITTEN_MOMENT.exec(withYearFirst(displayText(value).trim()))?.slice(1);
  // Without a match the day is undefined, which makes the time NaN and fails both checks below. A
  // missing time of day counts as midnight.
  const [year = 0, month = 0, day, hours, minutes, seconds] = parts?.map((part = '0') => Number(part)) ?? [];
  const time = Date.UTC(year, month - 1, day, hours, minutes, seconds);
  const days = (time - DAY_ZERO) / (24 * 60 * 60 * 1000);
  // `Date.UTC` rolls 30 February over into March, so a changed month gives away a date that does
  // not exist. 2024-01-01 12:00 passes and becomes 45292.5.
  const exists = new Date(time).getUTCMonth() === month - 1;
  return exists && days >= FIRST_SOUND_DAY ? days : undefined;
}

const MAX_COLUMN_WIDTH = 60;
/** For the cents of a whole amount, and some air. */
const COLUMN_MARGIN = 4;

/** In characters. A spreadsheet cuts longer texts off, and shows ### for longer numbers. */
function columnWidth(column: DataTableColumn, rows: DataTableRow[]): number {
  // Starts from the label, which therefore fits even if there are no rows.
  const longest = rows.reduce(
    (length, row) =>
      Math.max(length, formatCellValue(cellOf(row, column.key), column.type, column).text.length),
    column.label.length,
  );
  // A longest text of 12 characters gives a width of 16; one of 58 would give 62 and is held at
  // 60.
  return Math.min(longest + COLUMN_MARGIN, MAX_COLUMN_WIDTH);
}

function buildSheetXml(columns: DataTableColumn[], rows: DataTableRow[]): string {
  const labels = columns.map(({ label }, index) =>
    cellXml(`${columnLetters(index)}1`, XLSX_STYLE.BOLD, label),
  );
  const body = rows.map((row, position) =>
    columns.map((column, index) => {
      const value = exportedValue(column, row);
      // An empty value writes no cell. The others stay in place because each names its own
      // reference.
      if (isEmpty(value)) return '';
      // Rows count from 1 and the head takes the first, so the row at position 0 is row 2.
      const reference = `${columnLetters(index)}${position + 2}`;
      const day = column.type === 'date' ? dayNumber(value) : undefined;
      // A date that `dayNumber` cannot read falls through and is written as other values are.
      if (day !== undefined)
        return cellXml(reference, Number.isInteger(day) ? XLSX_STYLE.DAY : XLSX_STYLE.MOMENT, day);
      return cellXml(reference, xlsxCellStyle(column, index, value), workbookValue(column, value));
    }),
  );
  const widths = columns.map((column, index) => {
    const width = columnWidth(column, rows);
    return `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`;
  });
  const sheetData = [labels, ...body]
    .map((cells, index) => `<row r="${index + 1}">${cells.join('')}</row>`)
    .join('');
  // The format wants `cols` ahead of `sheetData`.
  return `${XML_DECLARATION}<worksheet xmlns="${SPREADSHEET_NAMESPACE}"><cols>${widths.join('')}</cols><sheetData>${sheetData}</sheetData></worksheet>`;
}

export function buildXlsx(columns: DataTableColumn[], rows: DataTableRow[]): Uint8Array<ArrayBuffer> {
  const parts = Object.entries(
    xlsxParts(
      buildSheetXml(columns, rows),
      columns.map((column) => amountFormat(column, rows)),
    ),
  );
  // `strToU8` encodes as UTF-8, which is what the XML declaration of the parts promises.
  return new Uint8Array(zipSync(Object.fromEntries(parts.map(([path, xml]) => [path, strToU8(xml)]))));
}

export function downloadXlsx(columns: DataTableColumn[], rows: DataTableRow[], filename: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([buildXlsx(columns, rows)], { type: XLSX_MEDIA_TYPE }));
  // The ending is added only where the name lacks it.
  link.download = filename.endsWith('.xlsx') ? filename : `${filename}.xlsx`;
  link.click();
  URL.revokeObjectURL(link.href);
}
