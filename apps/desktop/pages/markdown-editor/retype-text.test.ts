import { expect, test } from 'vitest';
import { retypeText } from './retype-text';

const BEFORE = 'Hi Bo,\n\nfor 400 euros.\n\nAda';
const REVISED = 'Dear Bo,\n\nfor 500 euros.\n\nYours, Ada';

test.each([
  ['Hi Bo,\n\nfor 400 euros a day.\n\nAda', 'Dear Bo,\n\nfor 500 euros a day.\n\nYours, Ada'],
  // Neither 5450 nor 50045.
  ['Hi Bo,\n\nfor 450 euros.\n\nAda', 'Dear Bo,\n\nfor 450 euros.\n\nYours, Ada'],
  ['Hello Bo,\n\nfor 400 euros.\n\nAda', 'Hello Bo,\n\nfor 500 euros.\n\nYours, Ada'],
  // Two corrections, with a revised sum in between.
  ['Hi Bob,\n\nfor 400 euros.\n\nAda L.', 'Dear Bob,\n\nfor 500 euros.\n\nYours, Ada L.'],
  [`${BEFORE}!`, `${REVISED}!`],
  [BEFORE, REVISED],
  ['Mine', 'Mine'],
  ['', ''],
])('%j is typed into the revised text', (typed, both) => {
  expect(retypeText(BEFORE, typed, REVISED)).toBe(both);
});

test.each([
  ['For 3.50 euros', 'For 4.50 euros', 'For 3.75 euros', 'For 4.50 euros'],
  ['In the house', 'In the barn', 'In the old house', 'In the old barn'],
  // The next word comes behind the blank.
  ['Hi Bo.', 'Hi Bo. ', 'Hi Bo.\n\nYours, Ada', 'Hi Bo. \n\nYours, Ada'],
])(
  '%j, typed to %j and revised to %j, has no sum or word that nobody wrote',
  (before, typed, revised, both) => {
    expect(retypeText(before, typed, revised)).toBe(both);
  },
);
