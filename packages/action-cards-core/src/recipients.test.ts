import { expect, test } from 'vitest';
import { normalizeRecipients } from './recipients';

test.each([
  [
    'Weber, Jonas <jonas@example.com>; Klein, Dr. Eva <eva@example.com>',
    '"Weber, Jonas" <jonas@example.com>, "Klein, Dr. Eva" <eva@example.com>',
  ],
  ['Weber, Jonas <jonas@example.com>;', '"Weber, Jonas" <jonas@example.com>'],
  [
    '"Weber, Jonas" <jonas@example.com>; eva@example.com',
    '"Weber, Jonas" <jonas@example.com>, eva@example.com',
  ],
  ['a@example.com, Bo <bo@example.com>; c@example.com', 'a@example.com, Bo <bo@example.com>, c@example.com'],
  ['Ada <ada@example.com>, [Bo](mailto:bo@example.com)', 'Ada <ada@example.com>, bo@example.com'],
])('takes the recipients of %s', (pasted, recipients) => {
  expect(normalizeRecipients(pasted)).toBe(recipients);
  expect(normalizeRecipients(recipients)).toBe(recipients);
});
