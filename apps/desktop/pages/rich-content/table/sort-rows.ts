import { isQuantityType } from '@ostral/core/tables/cell-format';
import {
  cellOf,
  displayText,
  hasDayFirst,
  isEmpty,
  isWrittenDay,
  toDate,
  toExactNumber,
} from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { writesCommas } from '@ostral/core/text/csv-field';

export type SortDirection = 'asc' | 'desc';

export interface TableSortState {
  key?: string;
  dir?: SortDirection;
}

const collator = new Intl.Collator(undefined, { numeric: true });
/** Of "1.10.2", whose points part whole numbers, it is the first. */
const FIRST_NUMBER = /^\s*([-−]?)\p{Sc}?\s*(-?\d+(?:\.\d+(?!\d*\.\d))?)/u;

function firstNumber(text: string): number {
  const [, minus, number = Number.NaN] = FIRST_NUMBER.exec(text) ?? [];
  return minus ? -Number(number) : Number(number);
}

/** Writes the figures of a column alike: "1,234.50" as 1234.50, and so "1.234,50" where a comma begins the decimals. */
function figureWriter(texts: string[]): (text: string) => string {
  const isIn = (pattern: RegExp) => texts.some((text) => pattern.test(text));
  const hasCommas = isIn(/\d,\d\d?(?!\d)/) || (!isIn(/\d\.\d\d?(?![.\d])/) && writesCommas());
  const thousands = new RegExp(`(?<=\\d)[${hasCommas ? '.' : ','}'’\\s](?=\\d{3}(?!\\d))`, 'g');
  return (text) => {
    const figures = text.replace(thousands, '');
    return hasCommas ? figures.replace(/(?<=\d),(?=\d)/g, '.') : figures;
  };
}

export function nextSort(sort: TableSortState, key: string): TableSortState {
  if (sort.key !== key || !sort.dir) return { key, dir: 'asc' };
  return sort.dir === 'asc' ? { key, dir: 'desc' } : { key };
}

const CLOCK_TIME =
  /^\s*(\d{1,2})(?=:[0-5]\d(?!\d)|\s*[ap]\.?m\b)(?::(\d\d))?(?::([0-5]\d)(?!\d))?(?:\s*([ap])\.?m\b)?/i;

/** In seconds. "9:30" and "2 PM" are times, and "9:30–13:00" counts from its start. */
function toClockTime(value: unknown): number | undefined {
  const [, hours, minutes = 0, seconds = 0, half] = CLOCK_TIME.exec(displayText(value)) ?? [];
  if (hours === undefined) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  return hour * 3600 + Number(minutes) * 60 + Number(seconds);
}

const isNumber = (value: unknown) => typeof value === 'number' || typeof value === 'bigint';

/**
 * A stable sort by the cells' own values. Empty cells come last either way. Rows made from a CSV file hold their numbers as
 * texts, which count as numbers where all are, or in a column that shows them so. Dates such as "14.03.2026" and times
 * such as "9:30" sort by time, and so does "Mar 14, 2026" in a column of dates.
 */
export function sortRows(
  rows: DataTableRow[],
  { key, dir }: TableSortState,
  columns: readonly DataTableColumn[] = [],
): DataTableRow[] {
  if (key === undefined || !dir) return [...rows];
  const sign = dir === 'asc' ? 1 : -1;
  const type = columns.find((column) => column.key === key)?.type ?? 'text';
  const cells = rows.map((row) => cellOf(row, key)).filter((value) => !isEmpty(value));
  const isDayFirst = hasDayFirst(cells);
  const toTimestamp = (value: unknown) =>
    type === 'date' || isWrittenDay(value) ? toDate(value, isDayFirst)?.getTime() : undefined;
  const toCommonKind = [toTimestamp, toClockTime, toExactNumber].find((read) =>
    cells.every((value) => read(value) !== undefined),
  );
  const writeFigures = figureWriter(toCommonKind ? [] : cells.map(displayText));
  const readCell = (row: DataTableRow) => {
    const value = cellOf(row, key);
    if (toCommonKind) return toCommonKind(value);
    const number = isQuantityType(type) ? toExactNumber(value) : undefined;
    return number ?? (isNumber(value) ? value : writeFigures(displayText(value)));
  };
  const sortKeys = new Map(
    rows.map((row) => {
      const value = readCell(row);
      const text = displayText(value);
      return [row, { value, text, number: firstNumber(text) }];
    }),
  );
  return rows.toSorted((first, second) => {
    const [a, b] = [sortKeys.get(first), sortKeys.get(second)];
    if (!a?.text || !b?.text) return Number(!a?.text) - Number(!b?.text);
    if (isNumber(a.value) && isNumber(b.value))
      return sign * (Number(a.value > b.value) - Number(a.value < b.value));
    // By the number that each begins with, then by those within: "9.25/20" is before "9.5/20", and "8C" before "10A".
    return sign * (a.number - b.number || collator.compare(a.text, b.text));
  });
}
