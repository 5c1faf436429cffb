/*
 * Checks how a user's edits to a recipient list combine with a revision made meanwhile.
 */
import { expect, test } from 'vitest';
import { retypeRecipients } from './retype-recipients';

// Columns are before, typed, revised and expected. In the third row the user adds cy while the
// revision swaps bo for di, which gives "di, cy".
test.each([
  ['bo@example.com', 'cy@example.com', 'bo.berg@example.com', 'cy@example.com'],
  ['Bo <bo@example.com>', 'Bo <bo@example.org>', 'Di <di@example.com>', 'Bo <bo@example.org>'],
  ['bo', 'bo, cy', 'di', 'di, cy'],
  // The next recipient comes behind the comma.
  ['bo', 'bo, ', 'bo, di', 'bo, , di'],
  ['bo, cy', 'bo', 'cy, di', 'di'],
  ['bo, cy', 'bo', 'bo, di', 'bo'],
  ['bo', 'bo, cy', 'bo, di, cy', 'bo, cy, di'],
  ['bo', 'bo, cy, di', 'bo, cy', 'bo, cy, di'],
  ['', 'cy', 'di', 'cy, di'],
  ['', 'cy', 'cy, di', 'cy, di'],
])(
  '%j, typed to %j and revised to %j, goes to nobody whom neither has named',
  (before, typed, revised, both) => {
    expect(retypeRecipients(before, typed, revised)).toBe(both);
  },
);
