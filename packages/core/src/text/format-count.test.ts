/*
 * Checks list counters where they turn over or take an irregular form.
 */
import { expect, test } from 'vitest';
import { formatCount } from './format-count';

// The Russian row has 29 letters, so 31 gives index 30 % 29 = 1, doubled.
test.each([
  ['hebrew1', [1, 10, 15, 16, 17, 19, 20, 21, 32, 99, 115, 500], 'א י טו טז יז יט כ כא לב צט קטו תק'],
  ['russianLower', [1, 29, 30, 31], 'а я аа бб'],
  ['upperLetter', [26, 27], 'Z AA'],
  ['lowerRoman', [4, 49, 1999], 'iv xlix mcmxcix'],
])('a long list that counts in %s goes on as in Word', (format, counts, text) => {
  expect(counts.map((count) => formatCount(count, format)).join(' ')).toBe(text);
});
