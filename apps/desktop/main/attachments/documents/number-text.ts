import { SSF, utils } from '@e965/xlsx';

/** Of a code such as 01067 or "2026-017" the cell has only the number, and its format the rest. */
const CODE_FORMAT = /^(?:"[^"]*"|\\.|[0 /+()-])+$/;
const twoDigits = (value: number) => String(value).padStart(2, '0');
/** Without the words that it writes, and its colours and languages. */
const codesOf = (format: string) => format.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]/gi, '');

/** From May 1927 on. So many days are no sum of hours, but a moment of which only the time is shown. */
const FIRST_DAY = 10_000;

/** A day, a time or both, as their number says. Of 30 hours, a format without days may show 06:00. */
function dateText(value: number, format: string, date1904: boolean): string {
  const codes = codesOf(format);
  const isTime = value < FIRST_DAY && /[hs]/i.test(codes) && !/[dy]/i.test(codes);
  // In brackets, hours are counted on past a day.
  if (isTime || codes.includes('['))
    return (value < 0 ? '-' : '') + SSF.format('[hh]:mm:ss.000', Math.abs(value)).replace('.000', '');
  const date = SSF.parse_date_code(value, { date1904 });
  if (!date) return String(value);
  const day = value < 1 ? '' : [date.y, twoDigits(date.m), twoDigits(date.d)].join('-');
  const time = value % 1 ? [date.H, date.M, date.S].map(twoDigits).join(':') : '';
  return [day, time].filter(Boolean).join('T');
}

/** As far as a workbook counts. Behind that, 0.1 + 0.2 is 0.30000000000000004. */
const exact = (value: number) => (Number.isInteger(value) ? value : Number(value.toPrecision(15)));

/**
 * Without decimals, which the number has itself. The library fails at some, such as "99.--", at a unit behind "General"
 * and at a blank before "%", and takes each slash for a fraction.
 */
function write(value: number, format: string): string {
  const known = format
    .replace(/General/i, '0')
    .replace(/(?<=[0#?])\.(?:[0#?]+|-+)/g, '')
    .replace(/(?:\\?\s|"\s")%/g, '%')
    .replaceAll('/', '∕');
  return utils.format_cell({ t: 'n', v: value, z: known }).replaceAll('∕', '/').trim();
}

/** The first number in a text, in whichever language, and what stands around it. */
const WRITTEN_NUMBER = /^(\D*)(?![\d.,]+E[+-])(\d(?:[\d.,'’\s]*\d)?)(.*)$/s;

/** Whether the digits are those of the number, or of its rounding. Those of 1500000 in "1.5M" are not. */
function isWritten(value: number, digits: string): boolean {
  const decimals = /[.,](\d+)$/.exec(digits)?.[1]?.length ?? 0;
  // Three can also be those of a thousand.
  const places = decimals === 3 ? [3, 0] : [decimals];
  const figures = Number(digits.replace(/\D/g, ''));
  return places.some((count) => Math.abs(value * 10 ** count - figures) < 0.51);
}

/**
 * What a cell with a number says: the number to its last digit, in the words, currency or unit that only its format
 * writes. `shown` is the cell's text, if the file has it.
 */
export function numberText(value: number, format: string, date1904 = false, shown?: string): string {
  if (SSF.is_date(format)) return dateText(value, format, date1904);
  const text = shown?.trim() ?? write(value, format);
  if (Number.isInteger(value) && CODE_FORMAT.test(format)) return text;
  const hasWords = /[\p{L}\p{Sc}%]/u.test(text);
  // Accountants write a dash for zero.
  if (hasWords && !/[\d-]/.test(text)) return text;
  const [, before = '', digits, after = ''] = WRITTEN_NUMBER.exec(text) ?? [];
  const own = [...(text.includes('%') ? [value * 100] : []), value].find(
    (number) => hasWords && digits && isWritten(Math.abs(number), digits),
  );
  if (own === undefined) return String(exact(value));
  // Some only colour what is negative. Of "42 CR" and "42 DR", the word says it.
  const hidesMinus = value < 0 && write(value, format) === write(-value, format);
  return (hidesMinus ? '-' : '') + before + exact(Math.abs(own)) + after;
}
