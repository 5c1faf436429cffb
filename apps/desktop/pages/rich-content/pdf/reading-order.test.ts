/*
 * Checks that pieces of a line given from left to right, as they stand on a page, come out as the
 * sentence a reader would read. The cases cover Hebrew and Arabic with numbers, brackets and Latin
 * names among them, as well as English with and without an Arabic word.
 */
import { expect, test } from 'vitest';
import { inReadingOrder } from './reading-order';

test.each([
  [
    'numbers',
    ['חודשים.', ' ', '12', ' ', 'ויעמוד בתוקפו', ' ', '1.1.2027', ' ', 'חוזה זה ייכנס לתוקף ביום'],
    'חוזה זה ייכנס לתוקף ביום 1.1.2027 ויעמוד בתוקפו 12 חודשים.',
  ],
  ['brackets', ['.', '(', '₪', ' ', '4,200', ')', ' ', 'בכל חודש'], 'בכל חודש (4,200 ₪).'],
  ['a number at the end', ['.3', ' ', 'סעיף'], 'סעיף 3.'],
  [
    'Latin words',
    ['תוך', ' ', 'HX', ' ', '200', ' ', 'המשאבה', ' ', 'Hamburg (Pumps) GmbH', ' ', 'הספק'],
    'הספק Hamburg (Pumps) GmbH המשאבה HX 200 תוך',
  ],
  ['a Latin name at the end', ['Hamburg', ' ', ':', 'הספק לפי חוזה זה'], 'הספק לפי חוזה זה: Hamburg'],
  ['letters as they look in a word', [...'ﺪﻳرﻮﺗ ﺪﻘﻋ'], 'عقد توريد'],
  ['a word within English', ['The ', 'ﺪ', 'ﻘ', 'ﻋ', ' (contract) begins.'], 'The عقد (contract) begins.'],
  ['English', ['(a) ', 'One', ', two'], '(a) One, two'],
])('a line of a page is read as it was written: %s', (_, pieces, expected) => {
  // The index serves as the horizontal position, which is what the code under test sorts by.
  const items = pieces.map((str, index) => ({
    str,
    dir: /[\u0590-\u08ff\ufb1d-\ufefc]/.test(str) ? 'rtl' : 'ltr',
    transform: [1, 0, 0, 1, index, 0],
    width: 1,
    height: 1,
    fontName: 'f',
    hasEOL: false,
  }));
  // An empty piece ends the first line, and the second has no such end. Reading the same line
  // twice shows that pieces don't cross the break and that the break stays last.
  const end = { ...items[0]!, str: '', hasEOL: true };
  const { items: read } = inReadingOrder({ items: [...items, end, ...items], styles: {}, lang: null });
  const text = read.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
  expect(text).toBe(`${expected}\n${expected}`);
});
