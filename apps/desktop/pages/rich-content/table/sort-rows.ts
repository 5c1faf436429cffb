import { cellOf, displayText, isEmpty } from './cell-value';
import type { DataTableRow } from './data-table-spec';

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

/** A stable sort by the cells' own values, whatever the column's type. Empty cells come last either way. */
export function sortRows(rows: DataTableRow[], { key, dir }: TableSortState): DataTableRow[] {
  if (key === undefined || !dir) return [...rows];
  const sign = dir === 'asc' ? 1 : -1;
  return rows.toSorted((first, second) => {
    const a = cellOf(first, key);
    const b = cellOf(second, key);
    if (isEmpty(a) || isEmpty(b)) return Number(isEmpty(a)) - Number(isEmpty(b));
    if (isNumber(a) && isNumber(b)) return sign * (Number(a > b) - Number(a < b));
    return sign * collator.compare(displayText(a), displayText(b));
  });
}
