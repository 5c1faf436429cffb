import { formatExactJson } from '../json/exact-json';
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
  return typeof value === 'object' ? formatExactJson(value).replace(/\n */g, ' ') : String(value);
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
/** As 01.04.2027, 1/4/27 or 01-04-2027. */
const WRITTEN_DAY = /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|(?<!-)\d\d)(?=$|[ ,])/;

export const isWrittenDay = (value: unknown) => WRITTEN_DAY.test(displayText(value));

/** Whether "03/04/2026" is in April. Any other date of a column can tell, or else the user's language does. */
export function hasDayFirst(dates: unknown[]): boolean {
  const parts = dates.map((date) => WRITTEN_DAY.exec(displayText(date)));
  if (parts.some((found) => Number(found?.[1]) > 12)) return true;
  if (parts.some((found) => Number(found?.[3]) > 12)) return false;
  const order = new Intl.DateTimeFormat().formatToParts().map(({ type }) => type);
  return order.indexOf('day') < order.indexOf('month');
}

/** With dots, the day always comes first. */
export function toDate(value: unknown, isDayFirst = false): Date | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined;
  const written =
    typeof value === 'string'
      ? value.replace(WRITTEN_DAY, (_, first: string, sign: string, second: string, year: string) =>
          (isDayFirst || sign === '.' ? [second, first, year] : [first, second, year]).join('/'),
        )
      : value;
  // A bare date would be read as midnight UTC, which west of Greenwich is still the day before.
  const date = new Date(
    typeof written === 'string' && BARE_DATE.test(written) ? `${written}T00:00` : written,
  );
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** A text such as "0042" is an article or a telephone number. */
export const isCode = (value: unknown) => typeof value === 'string' && /^\s*0\d/.test(value);

/** Undefined for any other word, such as "nein", which can say either. */
export function toTruth(value: unknown): boolean | undefined {
  if (typeof value !== 'string') return Boolean(value);
  if (/^\s*(?:true|yes|1)\s*$/i.test(value)) return true;
  return /^\s*(?:(?:false|no|0)\s*)?$/i.test(value) ? false : undefined;
}
