import { displayText } from './cell-value';

const END = '(?=$|[ ,])';
/** As "Sa., ", "Monday, " or "jeudi ", which is found apart: it could be another word, as in "Deposit March 2026". */
const WEEKDAY = String.raw`^(?:\p{L}{2,4}\.?,? |\p{L}+, |(\p{L}{5,}) )?`;
/** As 01.04.2027, 1/4/27 or 01-04-2027. */
const IN_FIGURES = new RegExp(String.raw`${WEEKDAY}(\d{1,2})([./-])(\d{1,2})\3(\d{4}|(?<!-)\d\d)${END}`, 'u');
/** As 04/2027. */
const MONTH_IN_FIGURES = /^(0[1-9]|1[0-2])[./]((?:19|20)\d\d)$/;
/** As "4. März 2026", "4 de marzo de 2026", "Mar 4, 2026", "4th March 2026", "4-Mar-26", "March 2026" or "March 4". */
const WITH_NAME = new RegExp(
  String.raw`${WEEKDAY}(?:(\d{1,2})(?:\.|er|º|st|nd|rd|th)?[ -](?:de )?)?(\p{L}+)\.?(?:[ -](\d{1,2})(?:st|nd|rd|th)?(?=$|[ ,]))?(?:,?[ -](?:de )?(\d{4})${END}|$)`,
  'u',
);

/** An answer can be in another language than the window. */
const LANGUAGES = [undefined, 'en', 'de', 'fr', 'es', 'it', 'nl', 'pt'];
const months = new Map<string, number>();
const weekdays = new Set<string>();

function learnNames(): void {
  for (const language of LANGUAGES)
    for (const style of ['long', 'short'] as const) {
      // With a day, since a Polish month has another ending behind one.
      const format = new Intl.DateTimeFormat(language, { weekday: style, day: 'numeric', month: style });
      for (let month = 1; month <= 12; month++) {
        // Each weekday begins some month of a year.
        const parts = format.formatToParts(new Date(2026, month - 1));
        const nameOf = (part: string) => parts.find(({ type }) => type === part)?.value.toLowerCase() ?? '';
        const name = nameOf('month');
        for (const form of [name.replace('.', ''), name.slice(0, 3)]) months.set(form, month);
        weekdays.add(nameOf('weekday'));
      }
    }
}

function monthOf(name = ''): number | undefined {
  if (months.size === 0) learnNames();
  return months.get(name.toLowerCase());
}

/** The whole of what the pattern finds, and its parts behind the weekday. */
function readDay(pattern: RegExp, written: string): (string | undefined)[] {
  const [whole, word, ...parts] = pattern.exec(written) ?? [];
  if (word && weekdays.size === 0) learnNames();
  return word && !weekdays.has(word.toLowerCase()) ? [] : [whole, ...parts];
}

const fullYear = (year: string) => (year.length > 2 ? year : `${Number(year) < 50 ? 20 : 19}${year}`);

/** Begins a written day with its year, as 2027-4-1. One that names none has 0000. */
export function withYearFirst(written: string, isDayFirst = false): string {
  const [figures, first, sign, second, shortYear] = readDay(IN_FIGURES, written);
  if (figures && shortYear) {
    // With dots, the day always comes first.
    const [day, month] = isDayFirst || sign === '.' ? [first, second] : [second, first];
    return `${fullYear(shortYear)}-${month}-${day}${written.slice(figures.length)}`;
  }
  const [named, before, name, behind, year] = readDay(WITH_NAME, written);
  const month = named && monthOf(name);
  if (!month) return written.replace(MONTH_IN_FIGURES, '$2-$1');
  const ownYear = year ?? (before && behind) ?? '0000';
  const day = before ?? behind;
  return `${fullYear(ownYear)}-${month}${day ? `-${day}` : ''}${written.slice(named.length)}`;
}

/** Whether "03/04/2026" is in April. Any other date of a column can tell, or else the user's language does. */
export function hasDayFirst(dates: unknown[]): boolean {
  const parts = dates.map((date) => readDay(IN_FIGURES, displayText(date)));
  if (parts.some((found) => Number(found[1]) > 12)) return true;
  if (parts.some((found) => Number(found[3]) > 12)) return false;
  const order = new Intl.DateTimeFormat().formatToParts().map(({ type }) => type);
  return order.indexOf('day') < order.indexOf('month');
}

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
export function toDate(value: unknown, isDayFirst?: boolean): Date | undefined {
  const written = withYearFirst(displayText(value).trim(), isDayFirst);
  const [, year, month = 1, day = 1, rest = ''] = YEAR_FIRST.exec(written) ?? [];
  if (Number(month) > 12 || (!year && typeof value !== 'number')) return undefined;
  const seconds = toClockTime(rest.replace(/^\D+/, '')) ?? 0;
  const date =
    !year || ENDS_WITH_ZONE.test(rest)
      ? new Date(year ? written : Number(value))
      : new Date(
          Number(year) || new Date().getFullYear(),
          Number(month) - 1,
          Number(day),
          0,
          0,
          0,
          seconds * 1000,
        );
  return Number.isNaN(date.getTime()) ? undefined : date;
}
