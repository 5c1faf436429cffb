/*
 * Checks parseHaikuJson on bare JSON, on two fenced blocks, where the first wins, and on fences
 * inside a string.
 */
import { expect, test } from 'vitest';
import { parseHaikuJson } from './parse-haiku-json';

test.each([
  [' {"a":1} ', { a: 1 }],
  ['Here:\n```json\n[1]\n```\nor\n```\n[2]\n```', [1]],
  ['```json\n{"code":"```sh```"}\n```', { code: '```sh```' }],
])('reads %j', (reply, value) => {
  expect(parseHaikuJson(reply)).toEqual(value);
});

test('throws for a reply without JSON', () => {
  expect(() => parseHaikuJson('Sorry.')).toThrow(SyntaxError);
});
