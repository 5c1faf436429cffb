import type { DataTableRow } from './data-table-spec';

/** Own fields only, so that a column called "constructor" is not filled from the prototype. */
export function cellOf(row: DataTableRow, key: string): unknown {
  return Object.hasOwn(row, key) ? row[key] : undefined;
}

export function isEmpty(value: unknown): boolean {
  return value === null || value === undefined || (typeof value === 'string' && value.trim() === '');
}

export function displayText(value: unknown): string {
  if (Array.isArray(value)) return value.map(displayText).join(',');
  if (isEmpty(value)) return '';
  // A field of the data could shadow `toString`.
  return typeof value === 'object' ? Object.prototype.toString.call(value) : String(value);
}

export function toNumber(value: unknown): number | undefined {
  const number = isEmpty(value) || typeof value === 'object' ? Number.NaN : Number(value);
  return Number.isNaN(number) ? undefined : number;
}

/** Like `toNumber`, but a whole number that is too long for one keeps its digits. */
export function toExactNumber(value: unknown): number | bigint | undefined {
  const number = toNumber(value);
  const isLong = /^\s*-?\d+\s*$/.test(String(value)) && !Number.isSafeInteger(number);
  return isLong && number !== undefined ? BigInt(String(value)) : number;
}

const BARE_DATE = /^\d{4}(-\d{2}){0,2}$/;
/** With dots, the day comes first, where the language would read "01.04.2027" as the 4th of January. */
const DOTTED_DATE = /^(\d{1,2})\.(\d{1,2})\.(\d{4})(?=$|[ ,])/;

export function toDate(value: unknown): Date | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const written = typeof value === 'string' ? value.replace(DOTTED_DATE, '$2/$1/$3') : value;
  // A bare date would be read as midnight UTC, which west of Greenwich is still the day before.
  const date = new Date(
    typeof written === 'string' && BARE_DATE.test(written) ? `${written}T00:00` : written,
  );
  return Number.isNaN(date.getTime()) ? undefined : date;
}

export function isTrue(value: unknown): boolean {
  return typeof value === 'string' ? !/^(false|no|0|)$/i.test(value.trim()) : Boolean(value);
}
