import { displayText } from './cell-value';

/** Begins a day such as 01.04.2027 with its year. Nobody can tell which day "03/04/2027" is. */
export const withYearFirst = (written: string): string =>
  written.replace(/^(\d{1,2})\.(\d{1,2})\.(\d{4})(?=$|[ ,])/, '$3-$2-$1');

const CLOCK_TIME =
  /^\s*(\d{1,2})(?=:[0-5]\d(?!\d)|\s*[ap]\.?m\b)(?::(\d\d))?(?::([0-5]\d(?:\.\d+)?)(?!\d))?(?:\s*([ap])\.?m\b)?/i;

/** In seconds. "9:30" and "2 PM" are times, and "9:30–13:00" counts from its start. */
export function toClockTime(value: unknown): number | undefined {
  const [, hours, minutes = 0, seconds = 0, half] = CLOCK_TIME.exec(displayText(value)) ?? [];
  if (hours === undefined) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  return hour * 3600 + Number(minutes) * 60 + Number(seconds);
}

const YEAR_FIRST = /^(\d{4})(?:[-/](\d\d?)(?:[-/](\d\d?)(?![\d-])(.*))?)?$/s;
const ENDS_WITH_ZONE = /(?:Z|(?:T\d\d|:\d\d):\d\d[\d.]* ?[+-]\d\d:?\d\d)$/;

/** The browser would make January of any "Mai 2026", and December of a twelfth week, so it reads none but its own form. */
export function toDate(value: unknown): Date | undefined {
  const written = withYearFirst(displayText(value).trim());
  const [, year, month = 1, day = 1, rest = ''] = YEAR_FIRST.exec(written) ?? [];
  if (Number(month) > 12 || (!year && typeof value !== 'number')) return undefined;
  const seconds = toClockTime(rest.replace(/^\D+/, '')) ?? 0;
  const date =
    !year || ENDS_WITH_ZONE.test(rest)
      ? new Date(year ? written : Number(value))
      : new Date(Number(year), Number(month) - 1, Number(day), 0, 0, 0, seconds * 1000);
  return Number.isNaN(date.getTime()) ? undefined : date;
}
