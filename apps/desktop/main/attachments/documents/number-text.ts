import { SSF, utils } from '@e965/xlsx';

/** Of a code such as 01067 or "2026-017" the cell has only the number, and its format the rest. */
const CODE_FORMAT = /^(?:"[^"]*"|\\.|[0 /+()-]|\[\$-[^\]]*\]|(?<=0.*)#)+$/;
const twoDigits = (value: number) => String(value).padStart(2, '0');
/** Without the words that it writes, and its colours and languages. */
const codesOf = (format: string) => format.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]/gi, '');

/** Dates have some only behind the point of their seconds, but "CHF #,##0" has the letter for hours. */
const DIGITS = /#|(?<![.0])0/;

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

/** A moment that an OpenDocument calls one, whatever it shows: of "4. Jan.", its format says nothing. */
export function momentText(moment: Date, format: string, shown = ''): string {
  const days = Number(SSF.format('0.0000000000', moment));
  // The library drops the minus of a time.
  return dateText(shown.startsWith('-') ? -days : days, SSF.is_date(format) ? format : 'h:mm', false);
}

/** As far as a workbook counts. Behind that, 0.1 + 0.2 is 0.30000000000000004. */
const exact = (value: number) => (Number.isInteger(value) ? value : Number(value.toPrecision(15)));

/** Each currency sign and letter of a number's format, beside what is longer and stays as it is. */
const NO_CODE = /"[^"]*"|\[[^\]]*\]|[\\_*].|General|E[+-]|[\p{Sc}\p{L}]/giu;

/**
 * The library takes a language for the dollar and each slash for a fraction, and fails at no-break spaces, at "£" or "CHF"
 * without quotes, as scripts write them, at India's "#,##,##0", at decimals such as those of "99.--" and "0.00##", at a unit
 * behind "General" and at a blank before "%".
 */
function write(value: number, format: string): string {
  const known = format
    .replace(/\[\$-[^\]]*\]/g, '')
    .replace(/\s/g, ' ')
    .replace(NO_CODE, (part) => (part.length === 1 ? `"${part}"` : part))
    .replace(/General/i, '0')
    .replace(/#[#,]*,##0/g, '#,##0')
    .replace(/(?<=[0#?])\.(0*)[0#?-]*/g, (_written, zeros) => zeros && `.${zeros}`)
    .replace(/(?:\\?\s|"\s")%/g, '%')
    .replaceAll('/', '∕');
  return utils.format_cell({ t: 'n', v: value, z: known }).replaceAll('∕', '/').trim();
}

/** In whichever language. */
const WRITTEN_NUMBERS = /\d(?:[\d.,'’\s]*\d)?/g;
const decimalsOf = (digits: string) => /[.,](\d+)$/.exec(digits)?.[1]?.length ?? 0;

/** Whether the digits are those of the number, or of its rounding. Those of 1500000 in "1.5M" are not. */
function isWritten(value: number, digits: string): boolean {
  const decimals = decimalsOf(digits);
  // Three can also be those of a thousand.
  const places = decimals === 3 ? [3, 0] : [decimals];
  const figures = Number(digits.replace(/\D/g, ''));
  return places.some((count) => Math.abs(Math.abs(value) * 10 ** count - figures) < 0.51);
}

/** The number, or its percents, and what stands around it. In "1 € = 1.08 $", it is the one with decimals. */
function findNumber(value: number, text: string) {
  const numbers = [...text.matchAll(WRITTEN_NUMBERS)].sort(
    ([one], [other]) => decimalsOf(other) - decimalsOf(one),
  );
  for (const own of text.includes('%') ? [value * 100, value] : [value]) {
    const found = numbers.find(([digits]) => isWritten(own, digits));
    if (found)
      return {
        own,
        before: text.slice(0, found.index),
        after: text.slice(found.index + found[0].length),
      };
  }
}

const wordsOf = (text: string) => text.replace(/[\s\d()-]/g, '');

/**
 * What a cell with a number says: the number to its last digit, in the words, currency or unit that only its format
 * writes. `shown` is the cell's text, if the file has it.
 */
export function numberText(value: number, format: string, date1904 = false, shown?: string): string {
  if (SSF.is_date(format) && !DIGITS.test(codesOf(format))) return dateText(value, format, date1904);
  const text = shown?.trim() ?? write(value, format);
  if (CODE_FORMAT.test(format) && text.replace(/\D/g, '').includes(String(value))) return text;
  const hasWords = /[\p{L}\p{Sc}\p{Sm}%‰°]/u.test(text) && !/\dE[+-]/.test(text);
  // Accountants write a dash for zero.
  if (hasWords && !/[\d-]/.test(text)) return text;
  const found = findNumber(value, text);
  if (!found || !hasWords) return String(exact(value));
  const { own, before, after } = found;
  // Some only colour what is negative, or have words for what is large. Of "42 CR" and "42 DR", the word says it.
  const isTold =
    /[(-]/.test(before) ||
    (!/\[[<>=]/.test(format) && wordsOf(write(value, format)) !== wordsOf(write(-value, format)));
  return (value < 0 && !isTold ? '-' : '') + before + exact(Math.abs(own)) + after;
}
