/*
 * Checks that the real channel table has no clash, and that a clash is reported with the keys
 * involved.
 */
import { expect, test } from 'vitest';
import { assertUniqueIpcChannels, IPC_CHANNELS } from './channels';

test('the table gives every key its own channel', () => {
  expect(() => assertUniqueIpcChannels(Object.entries(IPC_CHANNELS))).not.toThrow();
});

test('names every shared channel with its keys, in table order', () => {
  // `x:three` belongs to `D` alone, so it must not appear in the message.
  const table = { A: 'x:one', B: 'x:two', C: 'x:one', D: 'x:three', E: 'x:two', F: 'x:one' };
  expect(() => assertUniqueIpcChannels(Object.entries(table))).toThrow(
    new Error('Duplicate IPC channel values detected: "x:one" <- A, C, F; "x:two" <- B, E'),
  );
});
