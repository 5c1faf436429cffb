/*
 * Splits rows into groups by the label that one column's cells are given, and works out which
 * granularities suit each column. The options follow from the spread of the values: parts of a
 * date for dates, round bucket widths for quantities. An option's `value` is the string that
 * `formatGroupLabel` later takes as granularity. Cells with the same label share a group, so the
 * label serves as the group's identity.
 */
import { formatCellValue, isQuantityType } from '@ostral/core/tables/cell-format';
import { cellOf, displayText, isEmpty, toNumber } from '@ostral/core/tables/cell-value';
import type { DataTableColumn, DataTableData, DataTableRow } from '@ostral/core/tables/data-table-spec';
import { toDate } from '@ostral/core/tables/written-dates';
import { localDateFormat } from '../../ui/local-date-format';
import { bucketWidths, formatBucket, formatBucketWidth } from './number-buckets';

export interface TableGroupState {
  /**
   * Without a key the table is not grouped.
   */
  key?: string;
  /** "exact", "hour", "day", "month", "year", or the width of a bucket. */
  granularity: string;
  /**
   * Holds labels, the same strings as `TableGroup.value`.
   */
  collapsed: ReadonlySet<string>;
}

interface GroupingOption {
  label: string;
  value: string;
}

export type GroupingOptions = ReadonlyMap<string, GroupingOption[]>;

export interface TableGroup {
  value: string;
  rows: DataTableRow[];
}

const DAY_MS = 86_400_000;
const TWO_YEARS_MS = 2 * 365 * DAY_MS;
const formatDay = localDateFormat(undefined);
const formatMonth = localDateFormat(undefined, { month: 'long', year: 'numeric' });

/** Each is offered for dates that span at least `from` and less than `until`. */
const DATE_GRANULARITIES = [
  {
    label: 'Hour',
    value: 'hour',
    from: 0,
    until: TWO_YEARS_MS,
    // The day belongs to the label, or 9:00 on two days would become one group.
    format: (date: Date) => `${formatDay(date)} ${date.getHours()}:00`,
  },
  { label: 'Day', value: 'day', from: 2 * DAY_MS, until: TWO_YEARS_MS, format: formatDay },
  { label: 'Month', value: 'month', from: 60 * DAY_MS, until: Infinity, format: formatMonth },
  {
    label: 'Year',
    value: 'year',
    from: TWO_YEARS_MS,
    until: Infinity,
    format: (date: Date) => String(date.getFullYear()),
  },
];

/**
 * Folds instead of spreading into `Math.max`, which could exceed the limit on arguments in a long
 * table. An empty list gives -Infinity.
 */
function spanOf(values: number[]): number {
  return (
    values.reduce((a, b) => Math.max(a, b), -Infinity) - values.reduce((a, b) => Math.min(a, b), Infinity)
  );
}

function dateGranularityOptions(instants: number[]): GroupingOption[] {
  const span = spanOf(instants);
  // Dates 90 days apart are offered Hour, Day and Month, but not Year, which starts at 730 days.
  // Fewer than two dates have no span to go by, so all four are offered.
  return DATE_GRANULARITIES.filter(
    ({ from, until }) => instants.length < 2 || (span >= from && span < until),
  );
}

function bucketOptions(values: number[], column: DataTableColumn): GroupingOption[] {
  const span = spanOf(values.filter(Number.isFinite));
  // A single value, equal values or none at all leave nothing to divide.
  if (span <= 0) return [];
  // A span of 100 gives the widths 50, 20 and 10. Each is kept as a string, which
  // `formatGroupLabel` turns back into a number.
  const buckets = bucketWidths(span).map((width) => ({
    label: formatBucketWidth(width, column),
    value: String(width),
  }));
  return [{ label: 'Exact', value: 'exact' }, ...buckets];
}

function columnOptions(column: DataTableColumn, rows: DataTableRow[]): GroupingOption[] {
  const { key, type } = column;
  // A cell that is no date yields an empty list, which `flatMap` drops, so it has no part in the
  // span.
  if (type === 'date')
    return dateGranularityOptions(rows.flatMap((row) => toDate(cellOf(row, key))?.getTime() ?? []));
  return isQuantityType(type)
    ? bucketOptions(
        rows.flatMap((row) => toNumber(cellOf(row, key)) ?? []),
        column,
      )
    : [];
}

/** The granularities of each column that has any. The other columns group by plain value. */
export function groupingOptions({ columns, rows }: DataTableData): GroupingOptions {
  const entries = columns.map((column) => [column.key, columnOptions(column, rows)] as const);
  return new Map(entries.filter(([, options]) => options.length > 0));
}

export function formatGroupLabel(
  value: unknown,
  column: Omit<DataTableColumn, 'key' | 'label'>,
  granularity: string,
): string {
  // Empty cells thus gather in one group.
  if (isEmpty(value)) return '—';
  const { type } = column;
  if (type === 'date') {
    const date = toDate(value);
    const format = DATE_GRANULARITIES.find((option) => option.value === granularity)?.format;
    // An unreadable date, or a granularity that names no part of a date, falls back to the cell's
    // own text.
    return date && format ? format(date) : displayText(value);
  }
  // "exact" becomes NaN, which is not above 0, so the plain value is the label. With a width of
  // 500, the value 1200 falls into the bucket from 1000 to 1500.
  const width = isQuantityType(type) ? Number(granularity) : 0;
  const number = width > 0 ? toNumber(value) : undefined;
  return number === undefined
    ? formatCellValue(value, type, column).text
    : formatBucket(number, width, column);
}

/** Groups stand in the order of their first rows. Undefined when the table is not grouped. */
export function groupRows(
  { columns }: DataTableData,
  rows: DataTableRow[],
  { key, granularity }: Omit<TableGroupState, 'collapsed'>,
): TableGroup[] | undefined {
  if (key === undefined) return undefined;
  const column = columns.find((candidate) => candidate.key === key);
  // A map keeps the order of insertion, so rows that come in sorted by this column also put their
  // groups in that order.
  const groups = new Map<string, TableGroup>();
  for (const row of rows) {
    // A key that matches no column is labelled as plain text.
    const value = formatGroupLabel(cellOf(row, key), column ?? { type: 'text' }, granularity);
    const group = groups.get(value);
    if (group) group.rows.push(row);
    else groups.set(value, { value, rows: [row] });
  }
  return [...groups.values()];
}
