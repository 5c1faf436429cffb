import { isQuantityType } from '@ostral/core/tables/cell-format';
import { cellOf, displayText, isEmpty, toDate, toExactNumber } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';

export type SortDirection = 'asc' | 'desc';

export interface TableSortState {
  key?: string;
  dir?: SortDirection;
}

/** By the numbers within a text, too: the mark "9/12" and the class "8C" come before "10/12" and "10A". */
const collator = new Intl.Collator(undefined, { numeric: true });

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

const toTimestamp = (value: unknown) => toDate(value)?.getTime();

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
  const type = columns.find((column) => column.key === key)?.type ?? 'text';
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
    return sign * collator.compare(displayText(a), displayText(b));
  });
}
