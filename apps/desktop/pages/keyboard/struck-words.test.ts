/*
 * Each row gives the plain text of a copy, the HTML beside it and the text expected once struck
 * words are wrapped in "~~". The rows cover inline tags, inline styles, list numbers, table cells
 * and text that is marked already.
 */
import { expect, test } from 'vitest';
import { markStruckWords } from './struck-words';

// In the "60 days" row the text lacks the struck 30, so the later 30 must stay unmarked.
// Neighbouring struck cells share one pair of marks.
test.each([
  [
    'The cap is the cap of £2m£1m.\n14.2 The Customer may leave.',
    '<style>s{}</style><p>The cap is <b>the\ncap</b> of <s>£2<span>m</span></s>£1m.</p><p style="text-decoration:line-through">14.2 The Customer\nmay leave.</p>',
    'The cap is the cap of ~~£2m~~£1m.\n~~14.2 The Customer may leave.~~',
  ],
  ['a (b) b', '<p>a (b) <del>b</del></p>', 'a (b) ~~b~~'],
  ['1. Old\n2. New', '<ol><li><s>Old</s><li>New</ol>', '1. ~~Old~~\n2. New'],
  ['In 60 days, 30 in May', '<p>In <del>30</del><ins>60</ins> days, 30 in May</p>', 'In 60 days, 30 in May'],
  [
    'Mug\t12\nPot\t6',
    '<style><!--.5 {line-through}.xl65\n\t{color:red;\n\ttext-decoration:line-through;}\n.xl66\n\t{color:red;}--></style><table><tr><td class=xl65>Mug<td class=xl65>12<tr><td class=xl66>Pot<td>6</table>',
    '~~Mug\t12~~\nPot\t6',
  ],
  ['a\tb', '<table><td>a<td>b</table>', 'a\tb'],
  ['A ~~5 m~~ 4 m', '<p>A <style>~~</style><del>5 m</del><style>~~</style> 4 m</p>', 'A ~~5 m~~ 4 m'],
])('%j keeps what was crossed out apart', (text, html, marked) => {
  expect(markStruckWords(text, html)).toBe(marked);
});
