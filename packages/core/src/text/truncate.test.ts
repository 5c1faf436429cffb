/*
 * Checks that the cut counts code points, not UTF-16 units.
 */
import { expect, test } from 'vitest';
import { truncate } from './truncate';

// Three emoji have a length of 6 but are three code points, so they stay whole.
test.each([
  ['abcdef', 'abc…'],
  ['😀😀😀', '😀😀😀'],
  ['a😀😀😀', 'a😀😀…'],
])('cuts %s to three code points', (text, expected) => {
  expect(truncate(text, 3)).toBe(expected);
});
