/*
 * Checks that what the user typed is carried over into a text that was revised meanwhile.
 */
import { expect, test } from 'vitest';
import { retype } from './retype';

/**
 * The revision below changes the greeting, the amount and the signature, so a row can clash with
 * one change and keep the others.
 */
const BEFORE = 'Hi Bo,\n\nfor 400 euros.\n\nAda';
const REVISED = 'Dear Bo,\n\nfor 500 euros.\n\nYours, Ada';

test.each([
  ['Hi Bo,\n\nfor 400 euros a day.\n\nAda', 'Dear Bo,\n\nfor 500 euros a day.\n\nYours, Ada'],
  // Neither 5450 nor 50045.
  ['Hi Bo,\n\nfor 450 euros.\n\nAda', 'Dear Bo,\n\nfor 450 euros.\n\nYours, Ada'],
  ['Hello Bo,\n\nfor 400 euros.\n\nAda', 'Hello Bo,\n\nfor 500 euros.\n\nYours, Ada'],
  [`${BEFORE}!`, `${REVISED}!`],
  [BEFORE, REVISED],
  ['Mine', 'Mine'],
  ['', ''],
])('%j is typed into the revised text', (typed, both) => {
  expect(retype(BEFORE, typed, REVISED)).toBe(both);
});
