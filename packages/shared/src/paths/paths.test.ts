/*
 * Checks how paths are stored and compared, mostly with names that resemble the home folder or a
 * parent folder without being one. It runs on any platform, so the Windows spellings are tested by
 * faking the platform.
 */
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pathStartsWith, stripPathPrefix } from './compare-paths';
import { expandPath, fromGitBash, toPortablePath } from './portable-path';

test.each([
  ['~/a/../b', '~/b'],
  ['$HOME/x', '~/x'],
  ['$HOME', '~'],
  ['$HOMEDIR/x', resolve('/w/$HOMEDIR/x')],
  ['~user/x', resolve('/w/~user/x')],
])('%s is stored as %s', (input, stored) => {
  // Expanding and storing run as one round trip. `$HOMEDIR` and `~user` are not the home folder,
  // so they stay literal names under `/w`.
  expect(toPortablePath(expandPath(input, '/w'))).toBe(stored);
});

test('a sibling that shares a prefix is not inside', () => {
  const sibling = join(`${homedir()}2`, 'x');
  expect(toPortablePath(sibling)).toBe(sibling);
  expect([
    pathStartsWith('/a/bc', '/a/b'),
    pathStartsWith('/a/b', '/a/b/'),
    pathStartsWith('/a', '/'),
  ]).toEqual([false, true, true]);
  // The folder has no part below itself, so `/a` comes back unchanged and not as an empty string.
  expect([stripPathPrefix('/a/b/c', '/a'), stripPathPrefix('/a', '/a')]).toEqual(['b/c', '/a']);
});

test("what the agent's shell on Windows calls a drive or a temporary folder is one", () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  onTestFinished(() => void vi.restoreAllMocks());
  expect(['/c/Users/Ada', '/d', '/data/x', 'c/x', '/tmp/offer/gone.pdf'].map(fromGitBash)).toEqual([
    'C:\\Users/Ada',
    'D:\\',
    '/data/x',
    'c/x',
    join(tmpdir(), 'offer/gone.pdf'),
  ]);
});
