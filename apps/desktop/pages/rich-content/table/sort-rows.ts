import { cellOf, displayText, isEmpty, toExactNumber } from '@ostral/core/tables/cell-value';
import type { DataTableRow } from '@ostral/core/tables/data-table-spec';
import { toClockTime, toDate } from '@ostral/core/tables/written-dates';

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

/**
 * Writes the figures of a column alike: "5,678.50" as 5678.50, and so "5.678,50". A point or comma before three digits parts
 * thousands, unless one in the column begins decimals.
 */
function figureWriter(texts: string[]): (text: string) => string {
  function beginsDecimals(sign: string): boolean {
    const decimals = new RegExp(String.raw`\d[${sign}](?!\d{3}(?!\d))\d|(?<!\d)0[${sign}]\d`);
    return texts.some((text) => decimals.test(text));
  }
  const signs = ['.', ','].filter((sign) => !beginsDecimals(sign)).join('');
  const thousands = new RegExp(String.raw`(?<=\d)[${signs}'’\s](?=\d{3}(?!\d))`, 'g');
  return (text) => text.replace(thousands, '').replace(/(?<=\d),(?=\d)/g, '.');
}

export function nextSort(sort: TableSortState, key: string): TableSortState {
  if (sort.key !== key || !sort.dir) return { key, dir: 'asc' };
  return sort.dir === 'asc' ? { key, dir: 'desc' } : { key };
}

const isNumber = (value: unknown) => typeof value === 'number' || typeof value === 'bigint';

/**
 * A stable sort by what the cells say. Empty cells come last either way. Where all others are numbers, dates or times of
 * day, but for words such as "open" or "n/a", these count, and else the figures with which each text begins.
 */
export function sortRows(rows: DataTableRow[], { key, dir }: TableSortState): DataTableRow[] {
  if (key === undefined || !dir) return [...rows];
  const sign = dir === 'asc' ? 1 : -1;
  const cells = rows.map((row) => cellOf(row, key)).filter((value) => !isEmpty(value));
  const toTimestamp = (value: unknown) => toDate(value)?.getTime();
  const withFigures = cells.filter((value) => /\d/.test(displayText(value)));
  const deciding = withFigures.length > 0 ? withFigures : cells;
  const toCommonKind = [toExactNumber, toTimestamp, toClockTime].find((read) =>
    deciding.every((value) => read(value) !== undefined),
  );
  const writeFigures = figureWriter(toCommonKind ? [] : cells.map(displayText));
  const readCell = (row: DataTableRow) => {
    const value = cellOf(row, key);
    if (toCommonKind) return toCommonKind(value) ?? displayText(value);
    return isNumber(value) ? value : writeFigures(displayText(value));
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
