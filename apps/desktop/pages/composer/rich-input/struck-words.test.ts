/*
 * Checks that struck words are marked in the plain text although line breaks and nesting differ in
 * the HTML.
 */
import { expect, test } from 'vitest';
import { markStruckWords } from './struck-words';

// In the second case only the later "b" is struck, so the search must go on behind the previous
// match.
test.each([
  [
    'The cap is the cap of £2m£1m.\n14.2 The Customer may leave.',
    '<style>s{}</style><p>The cap is <b>the\ncap</b> of <s>£2<span>m</span></s>£1m.</p><p style="text-decoration:line-through">14.2 The Customer\nmay leave.</p>',
    'The cap is the cap of ~~£2m~~£1m.\n~~14.2 The Customer may leave.~~',
  ],
  ['a (b) b', '<p>a (b) <del>b</del></p>', 'a (b) ~~b~~'],
  ['a\tb', '<table><td>a<td>b</table>', 'a\tb'],
])('%j keeps what was crossed out apart', (text, html, marked) => {
  expect(markStruckWords(text, html)).toBe(marked);
});
