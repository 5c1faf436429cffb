/*
 * Checks on real temporary folders what becomes of links when a chat's files are copied: those
 * into the original's folder lead to the copy, others keep their target, and even unreachable ones
 * are made.
 */
import { lstatSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { linkFolder } from '@ostral/testkit/link-folder';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { copyForkedFiles } from './copy-forked-files';

test("a fork's links lead to its own files, and elsewhere as before", async () => {
  const [original, fork, elsewhere] = [tempDir(), tempDir(), tempDir()];
  mkdirSync(join(original, 'store'));
  linkFolder(join(original, 'store'), join(original, 'inside'));
  linkFolder(elsewhere, join(original, 'outside'));
  await copyForkedFiles(original, fork);
  // Writing through the copied links shows where they lead, which comparing their names would not
  // prove.
  writeFileSync(join(fork, 'inside/a.md'), 'Mine');
  writeFileSync(join(fork, 'outside/b.md'), 'Shared');
  expect(readFileSync(join(fork, 'store/a.md'), 'utf8')).toBe('Mine');
  expect(readFileSync(join(elsewhere, 'b.md'), 'utf8')).toBe('Shared');
});

test('a fork keeps a link that leads nowhere just now', async () => {
  const [original, fork] = [tempDir(), tempDir()];
  // A link to itself and one to a missing folder both make `stat` fail in `copyLink`.
  linkFolder(join(original, 'loop'), join(original, 'loop'));
  linkFolder(join(tempDir(), 'unplugged'), join(original, 'drive'));
  await copyForkedFiles(original, fork);
  // `lstatSync` looks at the link itself, as following either would throw.
  for (const name of ['loop', 'drive']) expect(lstatSync(join(fork, name)).isSymbolicLink()).toBe(true);
});
