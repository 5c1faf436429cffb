import { isQuantityType } from '@ostral/core/tables/cell-format';
import { cellOf, displayText, isEmpty, toDate, toExactNumber } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';

export type SortDirection = 'asc' | 'desc';

export interface TableSortState {
  key?: string;
  dir?: SortDirection;
}

const collator = new Intl.Collator(undefined, { numeric: true });
/** Of "1.10.2", whose points part whole numbers, it is the first. */
const FIRST_NUMBER = /^\s*-?\d+(?:\.\d+(?!\d*\.\d))?/;

/** By the number that each begins with, then by those within: "9.25/20" comes before "9.5/20", and "8C" before "10A". */
function compareTexts(first: string, second: string): number {
  const [one, other] = [first, second].map((text) => Number(FIRST_NUMBER.exec(text)?.[0] ?? Number.NaN));
  return Number(one) - Number(other) || collator.compare(first, second);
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
 * texts, which count as numbers where all are, or in a column that shows them so. Dates such as "Mar 14, 2026" and times
 * such as "9:30" sort by time.
 */
export function sortRows(
  rows: DataTableRow[],
  { key, dir }: TableSortState,
  columns: readonly DataTableColumn[] = [],
): DataTableRow[] {
  if (key === undefined || !dir) return [...rows];
  const sign = dir === 'asc' ? 1 : -1;
  const { type = 'text', hasDayFirst } = columns.find((column) => column.key === key) ?? {};
  const toTimestamp = (value: unknown) => toDate(value, hasDayFirst)?.getTime();
  const cells = rows.map((row) => cellOf(row, key)).filter((value) => !isEmpty(value));
  const toCommonKind = [...(type === 'date' ? [toTimestamp] : []), toClockTime, toExactNumber].find((read) =>
    cells.every((value) => read(value) !== undefined),
  );
  const sortKeyOf = (row: DataTableRow) => {
    const value = cellOf(row, key);
    if (toCommonKind) return toCommonKind(value);
    return isQuantityType(type) ? (toExactNumber(value) ?? value) : value;
  };
  return rows.toSorted((first, second) => {
    const a = sortKeyOf(first);
    const b = sortKeyOf(second);
    if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b));
    if (isNumber(a) && isNumber(b)) return sign * (Number(a > b) - Number(a < b));
    return sign * compareTexts(displayText(a), displayText(b));
  });
}
