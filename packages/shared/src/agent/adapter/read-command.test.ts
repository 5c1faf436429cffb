/*
 * Checks which shell commands count as a plain read of one file, and with which lines.
 */
import { expect, test } from 'vitest';
import { parseReadCommand } from './read-command';

// `tail` gives no lines, because they depend on the file's length.
test.each([
  ["sed -n '10,20p' a.txt", { startLine: 10, endLine: 20 }],
  ['head -50 a.txt', { startLine: 1, endLine: 50 }],
  ['tail -n 5 a.txt 2>/dev/null', {}],
  ['bash -lc "cat a.txt"', {}],
])('%s reads a file', (command, lines) => {
  expect(parseReadCommand(command)).toEqual({ filePath: 'a.txt', originalCommand: command, ...lines });
});

test.each(['cat a b', 'cat -n a', 'cat a | wc', 'cat a; rm a', 'head -n 1 a\nrm a'])(
  '%j is no plain read',
  (command) => {
    expect(parseReadCommand(command)).toBeUndefined();
  },
);
