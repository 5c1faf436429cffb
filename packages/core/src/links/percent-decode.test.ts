/*
 * Checks that valid escapes are decoded while a bare percent sign beside them survives.
 */
import { expect, test } from 'vitest';
import { percentDecode } from './percent-decode';

test.each([
  ['50%MeOH%20rep%202.csv', '50%MeOH rep 2.csv'],
  ['10%ED%20M%C3%BCller.csv', '10%ED Müller.csv'],
  ['100%25', '100%'],
])('%s', (text, decoded) => expect(percentDecode(text)).toBe(decoded));
