import { SSF, utils } from '@e965/xlsx';

/** Of a format: words, colours and gaps, a number as it is, places for digits, and any other sign. */
const CODE =
  /"([^"]*)"?|\\(.)|\[\$([^\]-]*)[^\]]*\]|(\[(?![hms]+\])[^\]]*\]|[_*].)|(General|@|(?:[#0?]+(?:\\? |" "))?[#0?]+\/[#0?\d]+|[#0?.,]+E[+-][#0?]+)|([#0?][#0?,]*(?:\.(?:-+|[#0?,]*))?|\.[#0?,]+)|(.)/gisu;

/** What a format writes for some numbers. */
interface Section {
  code: string;
  /** Of a day, a time or both: the code without its words. */
  moment?: string;
  /** Words, and the places of a whole number's digits, with what stands there if there is none. */
  pieces: (string | { empty: string })[];
  /** So many decimals are there in any case. */
  decimals: number;
  /** Of percents, or of thousands. */
  factor: number;
}

function readSection(code: string): Section {
  const section: Section = { code, pieces: [], decimals: 0, factor: 1 };
  let bare = '';
  let isBehindPoint = false;
  for (const [, quoted, escaped, currency, look, whole, places, sign] of code.matchAll(CODE)) {
    bare += places ?? sign ?? '';
    if (sign === '%') section.factor *= 100;
    if (whole) section.pieces.push({ empty: '0' });
    else if (!places) section.pieces.push(look ? '' : (quoted ?? escaped ?? currency ?? sign ?? ''));
    else if (!isBehindPoint) {
      const [digits = '', decimals = ''] = places.split('.');
      isBehindPoint = places.includes('.');
      for (const place of digits.replaceAll(',', '') || '#')
        section.pieces.push({ empty: place === '0' ? '0' : '' });
      section.decimals = decimals.replace(/[^0]/g, '').length;
      section.factor /= 1000 ** (/,*$/.exec(places)?.[0].length ?? 0);
    }
  }
  // "CHF #,##0" has the letter for hours.
  if (/[ymdhs]/i.test(bare) && !/[#0?]/.test(bare.replace(/s\.0+/gi, ''))) section.moment = bare;
  return section;
}

/** Finds the section for a number: the first whose condition holds, or the last. */
function readFormat(format: string): (value: number) => Section {
  const codes = [''];
  for (const [part] of format.matchAll(/"[^"]*"?|\\.|[^"\\]/gsu)) {
    if (part === ';') codes.push('');
    else codes.push(codes.pop() + part);
  }
  // The last can be for texts.
  const own = codes.slice(0, 3).filter((code, index) => index === 0 || !code.includes('@'));
  const usual = own.length > 2 ? ['[>0]', '[<0]'] : ['[>=0]'];
  const sections = own.map((code, index) => {
    const [, signs = '', limit] = /\[([<>=]+)([^\]]+)\]/.exec(code + (usual[index] ?? '')) ?? [];
    const isFor = (value: number) => signs.includes('<=>'.charAt(Math.sign(value - Number(limit)) + 1));
    return { isFor, section: readSection(code) };
  });
  const last = sections.pop()?.section ?? readSection('');
  return (value) => sections.find(({ isFor }) => isFor(value))?.section ?? last;
}

/** A sheet has far more cells than formats. */
const known = new Map<string, ReturnType<typeof readFormat>>();

function sectionOf(value: number, format: string): Section {
  const find = known.get(format) ?? readFormat(format);
  known.set(format, find);
  return find(value);
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** From May 1927 on. So many days are no sum of hours, but a moment of which only the time is shown. */
const FIRST_DAY = 10_000;

/** As its number says. Of 30 hours, a format without days may show 06:00. */
function momentText(value: number, moment: string, code: string, date1904: boolean): string {
  const isSpan = value < FIRST_DAY && !/y/i.test(moment);
  // In brackets, hours are counted on past a day.
  if (moment.includes('[') || (isSpan && /^[^d]*[hs][^d]*$/i.test(moment)))
    return (value < 0 ? '-' : '') + SSF.format('[hh]:mm:ss.000', Math.abs(value)).replace('.000', '');
  // Some days and hours, or the second day of each week.
  if (isSpan) return utils.format_cell({ t: 'n', v: value, z: code }) || String(value);
  const date = SSF.parse_date_code(value, { date1904 });
  if (!date) return String(value);
  // A month is entered without a day, and kept as its first.
  const isMonth = Number.isInteger(value) && date.d === 1 && /^[my\P{L}]*m[my\P{L}]*$/iu.test(moment);
  const parts = [date.y, twoDigits(date.m), ...(isMonth ? [] : [twoDigits(date.d)])];
  const day = value < 1 ? '' : parts.join('-');
  const time = value % 1 ? [date.H, date.M, date.S].map(twoDigits).join(':') : '';
  return [day, time].filter(Boolean).join('T');
}

/** As far as a workbook counts. Behind that, 0.1 + 0.2 is 0.30000000000000004. */
const DECIMALS = new Intl.NumberFormat('en', { maximumSignificantDigits: 15, useGrouping: false });
const allDigits = (value: number) => (Number.isSafeInteger(value) ? String(value) : DECIMALS.format(value));

/** Of an amount, these are what subtracting others has left: 100.1 - 100 is 0.0999999999999943. */
const MAX_DECIMALS = 10;

function write({ pieces, decimals, factor }: Section, value: number): string {
  const number = Math.abs(value) * factor;
  const [whole = '', behind = ''] = allDigits(
    decimals > 0 ? Number(number.toFixed(MAX_DECIMALS)) : number,
  ).split('.');
  const fraction = behind.padEnd(decimals, '0');
  let further = pieces.filter((piece) => typeof piece !== 'string').length;
  let written = 0;
  const texts = pieces.map((piece) => {
    if (typeof piece === 'string') return piece;
    further -= 1;
    const digits = whole.slice(written, Math.max(whole.length - further, written));
    written += digits.length;
    return (digits || piece.empty) + (further === 0 && fraction ? `.${fraction}` : '');
  });
  return texts.join('').replace(/\s+/g, ' ').trim();
}

const wordsOf = ({ pieces }: Section) => pieces.filter((piece) => typeof piece === 'string').join('');

/** What a cell with a number says: what its format shows, but with all digits of the number, and a date as such. */
export function numberText(value: number, format: string, date1904 = false): string {
  const section = sectionOf(value, format);
  if (section.moment) return momentText(value, section.moment, section.code, date1904);
  const words = wordsOf(section);
  const places = section.pieces.filter((piece) => typeof piece !== 'string');
  if (places.length === 0 && /[\p{L}\p{So}]/u.test(words)) return words.trim();
  // Accountants write a dash for zero, and some hide it.
  if (places.length === 0) return allDigits(value);
  const text = write(section, value);
  if (value === 0) return places.some(({ empty }) => empty) ? text : text.replace('-', '');
  if (value > 0) return text;
  // "42 DR" says by a word what "-42" or "(42)" says by a sign. Others have only a colour for it.
  const usual = wordsOf(sectionOf(-value, format));
  const isTold = sectionOf(0, format) !== section && [...words].some((sign) => !usual.includes(sign));
  return isTold ? text.replace(/\((.*\d.*)\)/, '-$1') : `-${text}`;
}
