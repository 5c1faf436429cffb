/*
 * Checks that `findLines` follows lines by how they begin when the remarks behind those beginnings
 * have been swapped, reordered or joined by a new line.
 */
import { expect, test } from 'vitest';
import { findLines } from './find-lines';

const GOOD = 'works with care, and reads well.';
const SPELLING = 'works with care, and should practise spelling.';

test.each([
  [
    'where they stand',
    [`Noah: ${SPELLING}`, 'Lena: sings with great joy.', `Aisha: ${GOOD}`, `Emil: ${GOOD}`],
    [0, 1, 2, 3],
  ],
  [
    'in another order',
    [`Aisha: ${GOOD}`, `Emil: ${SPELLING}`, `Lena: ${GOOD}`, `Noah: ${SPELLING}`],
    [3, 2, 0, 1],
  ],
  [
    'around a new one',
    [`Noah: ${SPELLING}`, `Zoe: ${SPELLING}`, `Lena: ${GOOD}`, `Aisha: ${GOOD}`, `Emil: ${GOOD}`],
    [0, 2, 3, 4],
  ],
])('remarks that are written anew %s are those of the same pupils', (_where, after, places) => {
  // The expected places follow the order of `before`: in the second case its first line now stands
  // last, hence 3 comes first.
  const before = [`Noah: ${GOOD}`, `Lena: ${SPELLING}`, `Aisha: ${SPELLING}`, `Emil: ${GOOD}`];
  expect(findLines(before, after)).toEqual(places);
});
