/*
 * Checks two users of the cause chain: the fingerprint text, with its placeholders, and the test
 * for passing network failures, on errors whose causes are strings, missing or circular.
 */
import { expect, test } from 'vitest';
import { getRootCauseMessage } from './cause-chain';
import { computeFingerprintInput } from './fingerprint-input';
import { isTransientNetworkError } from './transient-network';

test.each([
  [new Error("ENOENT: open '/home/user/file.txt'\nmore"), "Error:ENOENT: open '<path>"],
  [new Error('abc123 and 45abc in C:\\a\\b'), 'Error:abc123 and <n>abc in <path>'],
  [
    new TypeError('fetch failed', { cause: 'connect 127.0.0.1:443' }),
    'TypeError:fetch failed|connect <n>.<n>.<n>.<n>:<n>',
  ],
])('fingerprint input of %s', (error, input) => {
  expect(computeFingerprintInput(error)).toBe(input);
});

test('a cause chain that loops is walked once', () => {
  const outer = new Error('outer');
  // Set afterwards, because neither error can name the other before both exist.
  outer.cause = new Error('inner', { cause: outer });
  expect(getRootCauseMessage(outer)).toBe('inner');
  expect(isTransientNetworkError(outer)).toBe(false);
});
