/*
 * Checks that parsing JSON text and formatting it again gives back the same characters, even for
 * integers too large for a JavaScript number.
 */
import { expect, test } from 'vitest';
import { formatExactJson, parseExactJson } from './exact-json';

test.each([
  '{\n  "id": 12345678901234567890,\n  "refund": -9007199254740993\n}',
  '[\n  "\\" 9007199254740993",\n  0.12345678901234568,\n  9007199254740991\n]',
  '9007199254740993',
])('%s is written as it was read', (text) => {
  expect(formatExactJson(parseExactJson(text))).toBe(text);
});
