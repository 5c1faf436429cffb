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

/** As "Mi., 4. März 2026", "4 de marzo de 2026" or "Mar 4, 2026". */
const NAMED_DAY =
  /^(?:\p{L}+\.?, )?(?:(\d{1,2})\.? (?:de )?)?(\p{L}+)\.? (?:de )?(?:(\d{1,2}), )?(\d{4})(?=$|[ ,])/u;
/** An answer can be in another language than the window. */
const LANGUAGES = [undefined, 'en', 'de', 'fr', 'es', 'it', 'nl', 'pt'];
const months = new Map<string, number>();

function monthOf(name: string): number | undefined {
  if (months.size === 0)
    for (const language of LANGUAGES)
      for (const style of ['long', 'short'] as const) {
        const format = new Intl.DateTimeFormat(language, { month: style });
        for (let month = 1; month <= 12; month++)
          months.set(
            format
              .format(new Date(2026, month - 1))
              .toLowerCase()
              .replace('.', ''),
            month,
          );
      }
  return months.get(name.toLowerCase());
}

/** With the day in figures and in front, as behind dots. */
function inFigures(written: string): string {
  const [, before, name, behind, year] = NAMED_DAY.exec(written) ?? [];
  const [day, month] = [before ?? behind, name && monthOf(name)];
  return day && month ? `${day}.${month}.${year}${written.replace(NAMED_DAY, '')}` : written;
}

export function isWrittenDay(value: unknown): boolean {
  const written = displayText(value);
  return WRITTEN_DAY.test(written) || inFigures(written) !== written;
}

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
      ? inFigures(value).replace(
          WRITTEN_DAY,
          (_, first: string, sign: string, second: string, year: string) =>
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
