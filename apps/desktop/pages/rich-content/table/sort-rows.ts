import { isQuantityType } from '@ostral/core/tables/cell-format';
import { cellOf, displayText, isEmpty, toDate, toExactNumber } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableRow } from '@ostral/core/tables/data-table-spec';

export type SortDirection = 'asc' | 'desc';

export interface TableSortState {
  key?: string;
  dir?: SortDirection;
}

const collator = new Intl.Collator();

export function nextSort(sort: TableSortState, key: string): TableSortState {
  if (sort.key !== key || !sort.dir) return { key, dir: 'asc' };
  return sort.dir === 'asc' ? { key, dir: 'desc' } : { key };
}

const isNumber = (value: unknown) => typeof value === 'number' || typeof value === 'bigint';

/**
 * A stable sort by the cells' own values. Empty cells come last either way. Rows made from a CSV file hold their numbers as
 * texts, which count as numbers in a column that shows them so. Dates such as "Mar 14, 2026" sort by time.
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
  const showsDates = type === 'date' && cells.every((value) => toDate(value));
  const sortKeyOf = (row: DataTableRow) => {
    const value = cellOf(row, key);
    if (showsDates) return toDate(value)?.getTime();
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
