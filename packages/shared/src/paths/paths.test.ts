import { homedir } from 'node:os';
import { expect, test } from 'vitest';
import { pathStartsWith, stripPathPrefix } from './compare-paths';
import { formatToolInputPaths } from './display-paths';
import { expandPath, toPortablePath } from './portable-path';

test.each([
  ['~/a/../b', '~/b'],
  ['$HOME/x', '~/x'],
  ['$HOME', '~'],
  ['$HOMEDIR/x', '/w/$HOMEDIR/x'],
  ['~user/x', '/w/~user/x'],
])('%s is stored as %s', (input, stored) => {
  expect(toPortablePath(expandPath(input, '/w'))).toBe(stored);
});

test('a sibling that shares a prefix is not inside', () => {
  expect(toPortablePath(`${homedir()}2/x`)).toBe(`${homedir()}2/x`);
  expect([
    pathStartsWith('/a/bc', '/a/b'),
    pathStartsWith('/a/b', '/a/b/'),
    pathStartsWith('/a', '/'),
  ]).toEqual([false, true, true]);
  expect([stripPathPrefix('/a/b/c', '/a'), stripPathPrefix('/a', '/a')]).toEqual(['b/c', '/a']);
});

test('shortens paths under the working folder, but not the middle of other paths', () => {
  const input = { file_path: '/home/w/src/a.c', command: 'cat /home/w/b.txt /mnt/home/w/c', limit: 5 };
  expect(formatToolInputPaths(input, '/home/w')).toEqual({
    file_path: './src/a.c',
    command: 'cat ./b.txt /mnt/home/w/c',
    limit: 5,
  });
});
