/*
 * Checks which program names come out of a command line, and which of them gets an icon from a
 * folder written for the test.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { extractCommandNames } from './command-names';
import { createToolIconFinder } from './tool-icons';

test.each([
  ['cd repo && sudo -E git status', ['cd', 'git']],
  ['FOO=1 timeout 30 /usr/bin/curl -s x || ls', ['curl', 'ls']],
  ["bash -lc 'git pull && make'; bash script.sh", ['git', 'bash']],
  [`echo 'a|b' | grep "it's"; ls`, ['echo', 'grep', 'ls']],
  ['  ', []],
])('%s runs %j', (command, names) => {
  expect(extractCommandNames(command)).toEqual(names);
});

test('skips broken entries and oversized icons, and survives a broken file', () => {
  const dir = tempDir();
  const entry = (id: string) => ({ id, displayName: id.toUpperCase(), icon: `${id}.svg`, commands: [id] });
  // One byte above the limit of 50 * 1024 = 51,200: cd has a valid entry but no usable icon, so
  // the finder must go on to git.
  writeFileSync(join(dir, 'cd.svg'), 'x'.repeat(51_201));
  writeFileSync(join(dir, 'git.svg'), 'svg');
  writeFileSync(
    join(dir, 'tool-icons.json'),
    JSON.stringify({ version: 1, tools: [{ id: 'bad' }, entry('cd'), entry('git')] }),
  );
  expect(createToolIconFinder(dir)('cd repo && git status')).toEqual({
    id: 'git',
    displayName: 'GIT',
    iconDataUrl: 'data:image/svg+xml;base64,c3Zn',
  });
  // The config is read when a finder is created, so the changed file needs a new one. Without
  // valid JSON it has no tools.
  writeFileSync(join(dir, 'tool-icons.json'), '{');
  expect(createToolIconFinder(dir)('git status')).toBeUndefined();
});
