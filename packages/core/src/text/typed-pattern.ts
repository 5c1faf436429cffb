import { escapePattern } from './escape-pattern';

/**
 * Each row has one key on a plain keyboard, its first sign: who looks for "4’711", "−45", "m²" or "Işık" types "4'711",
 * "-45", "m2" or "isik". The last three are one letter to the eye, or to its writers, with other codes on Arabic and Persian
 * keyboards.
 */
const ONE_KEY = `'’‘ʼ "“”„ -−–‑‐⁻₋ 0⁰₀ 1¹₁ 2²₂ 3³₃ 4⁴₄ 5⁵₅ 6⁶₆ 7⁷₇ 8⁸₈ 9⁹₉ iıİ كک يیى هة`.split(' ');

/** Each row writes one letter: who looks for "Preuß" or "Müller" may have to type "Preuss" and "Mueller". */
const SPELLINGS = ['aa å', 'ae ä æ', 'dj đ', 'oe ö ø œ', 'ss ß ẞ', 'th þ', 'ue ü'].map((row) =>
  row.split(' '),
);
const SPELT = new Map(SPELLINGS.flatMap(([keys, ...signs]) => signs.map((sign) => [sign, keys])));

/** Which of them stands where in a figure differs from country to country, and those of its thousands are often left out. */
const DIVIDER = "[.,'’\u00a0\u202f]";
const FIGURE_PIECES = [
  String.raw`(?<thousands>(?<=\d)[.,'’](?=\d{3}(?!\d)))`,
  String.raw`(?<divider>(?<=\d)[.,'’](?=\d))`,
  String.raw`(?<beforeThousand>\d(?=(?:\d{3})+(?!\d)))`,
];

const PIECE = new RegExp([...FIGURE_PIECES, ...SPELLINGS.map(([keys]) => keys), '.'].join('|'), 'gsu');

/**
 * What stands on a letter, or shapes it: accents, the vowel points of Hebrew and Arabic, the line that makes an Arabic word
 * longer, and the sign by which Persian keeps two letters apart.
 */
const MARK =
  '[\u200c\u0300-\u036f\u0591-\u05bd\u05bf\u05c1\u05c2\u05c4\u05c5\u05c7\u0640\u064b-\u065f\u0670]';
const MARKS = new RegExp(MARK, 'g');

/** Those that are one character with their mark, by the bare letter: "é" and "ê" are found under "e". */
const MARKED = new Map(Object.entries({ d: 'đð', h: 'ħ', i: 'ı', l: 'ł', n: 'ŋ', o: 'ø', t: 'ŧ' }));
for (let code = 0xc0; code < 0x2000; code++) {
  const sign = String.fromCharCode(code);
  const [letter = '', mark] = sign.normalize('NFD').toLowerCase();
  if (mark) MARKED.set(letter, (MARKED.get(letter) ?? '') + sign);
}
const BARE = new Map([...MARKED].flatMap(([letter, signs]) => Array.from(signs, (sign) => [sign, letter])));

/** The small letter of "İ" has two characters. */
const toLetters = (text: string) =>
  text.normalize('NFC').toLowerCase().replaceAll('i\u0307', 'i').replaceAll('\u200c', '');

function letterPattern(letter: string): string {
  const signs = (ONE_KEY.find((row) => row.includes(letter)) ?? letter) + (MARKED.get(letter) ?? '');
  // The name of a file from a Mac may have "é" as two characters.
  const apart = letter.normalize('NFD');
  if (signs !== letter) return `[${signs}]${MARK}*`;
  return `${apart === letter ? escapePattern(letter) : `(?:${letter}|${apart})`}${MARK}*`;
}

/**
 * For a text that somebody types to find it, within a regular expression that ignores case. Its letters are found with
 * marks, too. What may stand `between` two letters is a pattern itself.
 */
export function typedPattern(text: string, between = ''): string {
  const pieces = [...toLetters(text).matchAll(PIECE)];
  return pieces
    .map(({ 0: piece, groups }, index) => {
      if (groups?.thousands) return `${DIVIDER}?`;
      if (groups?.divider) return DIVIDER;
      if (groups?.beforeThousand) return `${piece}${DIVIDER}?`;
      // "Preus" is on its way to "Preuss".
      const isLast = index === pieces.length - 1;
      const rows = SPELLINGS.filter((row) => row.includes(piece) || (isLast && row[0]?.startsWith(piece)));
      const spellings = [...new Set([piece, ...rows.flat()])].map((letters) =>
        Array.from(letters, letterPattern).join(between),
      );
      return spellings.length > 1 ? `(?:${spellings.join('|')})` : spellings[0];
    })
    .join(between);
}

/** Finds a name also by letters with marks that it lacks. It can be looked for after a `start` only. */
export function namePattern(text: string, start = ''): RegExp {
  const bare = Array.from(toLetters(text), (sign) => BARE.get(sign) ?? sign)
    .join('')
    .replace(MARKS, '');
  return new RegExp(`${start}(?:${typedPattern(text)}|${typedPattern(bare)})`, 'i');
}

/** Whether a list goes on showing an item during a search: each word has to stand in one of its texts, wherever that is. */
export function wordFilter(search: string): (...texts: (string | null | undefined)[]) => boolean {
  const words = search
    .trim()
    .split(/\s+/)
    .map((word) => namePattern(word));
  return (...texts) => words.every((word) => texts.some((text) => text && word.test(text)));
}

/** As a plain keyboard writes a word, without marks and with other letters: "Müller" is "muller" or "mueller". */
export function plainSpellings(word: string): string[] {
  const spell = (...tables: ReadonlyMap<string, string | undefined>[]) =>
    Array.from(toLetters(word), (sign) => tables.find((table) => table.has(sign))?.get(sign) ?? sign)
      .join('')
      .replace(MARKS, '');
  return [spell(BARE, SPELT), spell(SPELT, BARE)];
}
