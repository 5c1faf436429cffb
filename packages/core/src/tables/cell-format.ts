import { displayText, isEmpty, toExactNumber, toNumber, toTruth } from './cell-value';
import type { Alignment, ColumnType, DataTableColumn } from './data-table-spec';

export type CellTone = 'plain' | 'muted' | 'success' | 'destructive';

export interface CellDisplay {
  text: string;
  tone: CellTone;
  pill?: boolean;
}

type MoneyFormat = Pick<DataTableColumn, 'currency' | 'hasCents'>;
type FigureFormat = MoneyFormat & Pick<DataTableColumn, 'hasYears'>;

const LOCALE_NUMBER = new Intl.NumberFormat();
const SMALL_NUMBER = new Intl.NumberFormat(undefined, { maximumSignificantDigits: 3 });

const formats = new Map<string, Intl.NumberFormat>();

/** To make one takes far longer than to use it, and a downloaded table may have 100,000 amounts. */
function numberFormat(options: Intl.NumberFormatOptions): Intl.NumberFormat {
  const key = JSON.stringify(options);
  const format = formats.get(key) ?? new Intl.NumberFormat(undefined, options);
  formats.set(key, format);
  return format;
}

/** Copied with one that does not break, as in a German "15,90 €", an amount is a text to Excel, and adds nothing to a sum. */
const withPlainBlanks = (figure: string) => figure.replace(/[\u00a0\u202f]/g, ' ');

/** With three decimals at most, a rate of 0.0004 would read as 0. */
export function formatNumber(value: number | bigint): string {
  return withPlainBlanks((value > -1 && value < 1 ? SMALL_NUMBER : LOCALE_NUMBER).format(value));
}

/** Two for dollars and none for yen. */
export function coinDecimals(currency = 'USD'): number {
  return numberFormat({ style: 'currency', currency }).resolvedOptions().maximumFractionDigits ?? 2;
}

/** A price below one has as many as tell $0.021 from $0.023, and one of ¥16.5 keeps what no coin pays. */
export function moneyDecimals(amount: number, currency?: string): number {
  const size = Math.abs(amount);
  if (size > 0 && size < 1) return Math.min(20, 2 - Math.floor(Math.log10(size)));
  return Math.max(2, coinDecimals(currency));
}

/**
 * As the user's computer writes it, like all figures: beside a German 7.000, "€7,000" would be seven euros.
 * A whole amount has cents if its column has.
 */
function formatMoney(amount: number | bigint, { currency = 'USD', hasCents }: MoneyFormat = {}): string {
  const isWhole = typeof amount === 'bigint' || Number.isInteger(amount);
  const maximumFractionDigits = isWhole && !hasCents ? 0 : moneyDecimals(Number(amount), currency);
  return withPlainBlanks(numberFormat({ style: 'currency', currency, maximumFractionDigits }).format(amount));
}

/** What stands before an amount in English, such as "$" or "CHF ". */
export function currencySign(currency = 'USD'): string {
  const format = new Intl.NumberFormat('en-US', { style: 'currency', currency, maximumFractionDigits: 0 });
  return format.format(0).slice(0, -1);
}

export function isQuantityType(type: ColumnType): boolean {
  return type === 'number' || type === 'currency' || type === 'percent';
}

export function badgeTone(value: unknown): Exclude<CellTone, 'plain'> {
  const text = displayText(value).toLowerCase();
  if (['active', 'passing', 'success', 'done'].includes(text)) return 'success';
  return ['revoked', 'failed', 'error'].includes(text) ? 'destructive' : 'muted';
}

/** With one decimal, unless a small change would then read as none. */
export function percentText(fraction: number): string {
  const percent = fraction * 100;
  const decimals = percent === 0 ? 1 : Math.min(20, Math.max(1, -Math.floor(Math.log10(Math.abs(percent)))));
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals, useGrouping: false };
  return `${numberFormat(digits).format(percent)}%`;
}

function formatPercent(fraction: number): CellDisplay {
  const text = percentText(fraction);
  if (fraction > 0) return { text: `+${text}`, tone: 'success' };
  return { text, tone: fraction < 0 ? 'destructive' : 'plain' };
}

/**
 * Without what adding and subtracting amounts leaves in a computer, as in 7284.329999999999 or -0. No price or change is
 * as small.
 */
export function withoutResidue(value: unknown, type: ColumnType): unknown {
  const number = type === 'currency' || type === 'percent' ? toNumber(value) : undefined;
  if (number === undefined) return value;
  const rounded = Number(number.toFixed(2)) + 0;
  // A text such as "15.90" without any stays as it is written.
  return Math.abs(number - rounded) < 1e-7 && !Object.is(number, rounded) ? rounded : value;
}

export function formatCellValue(cell: unknown, type: ColumnType, column?: FigureFormat): CellDisplay {
  const value = withoutResidue(cell, type);
  if (isEmpty(value)) return { text: '–', tone: 'muted' };
  const truth = type === 'boolean' ? toTruth(value) : undefined;
  if (truth !== undefined) return truth ? { text: 'Yes', tone: 'success' } : { text: 'No', tone: 'muted' };
  if (type === 'badge') return { text: displayText(value), tone: badgeTone(value), pill: true };
  const number = isQuantityType(type) ? toNumber(value) : undefined;
  if (number === undefined || column?.hasYears) return { text: displayText(value), tone: 'plain' };
  if (type === 'percent') return formatPercent(number);
  const exact = toExactNumber(value) ?? number;
  const text = type === 'currency' ? formatMoney(exact, column) : formatNumber(exact);
  return { text, tone: 'plain' };
}

export function cellAlignment(type: ColumnType, align?: Alignment): Alignment {
  return align ?? (isQuantityType(type) ? 'right' : 'left');
}

export function isNumericColumnType(type: ColumnType): boolean {
  return isQuantityType(type) || type === 'formula';
}

/** A spreadsheet formats numbers only, and counts the result of a formula as one. */
export function formatSpreadsheetCell(value: unknown, type: ColumnType, column?: FigureFormat): CellDisplay {
  if (type === 'formula') return formatCellValue(value, 'number');
  return formatCellValue(value, isQuantityType(type) ? type : 'text', column);
}

export function looksNumeric(value: unknown): boolean {
  if (typeof value !== 'string') return typeof value === 'number' || typeof value === 'bigint';
  return /^-?[\d,]+(\.\d*)?%?$/.test(value.replace(/[$€£¥]/g, ''));
}
