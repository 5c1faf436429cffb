/*
 * Checks which cells get an apostrophe in front, and which locales write a decimal comma.
 */
import { expect, test } from 'vitest';
import { withoutFormula, writesCommas } from './csv-field';

test.each([
  '=1+1',
  ' =A1',
  '@SUM(A1)',
  "-cmd|' /C calc'!A0",
  "+'\\\\host\\[a.xls]b'!$A$1",
  '+HYPERLINK("https://a.example")',
])('%s is marked as text', (cell) => expect(withoutFormula(cell)).toBe(`'${cell}`));

// These have a sign but no call or cell reference after it, or "=" only past the start.
test.each(['+1 (415) 555-1212', '-5', '@ada | Founder', 'a=b', '- Great!\n- Call back'])(
  '%s stays as it is',
  (cell) => {
    expect(withoutFormula(cell)).toBe(cell);
  },
);

test('a German spreadsheet expects other separators than an English one', () => {
  expect([writesCommas('de'), writesCommas('en')]).toEqual([true, false]);
});
