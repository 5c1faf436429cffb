import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { saveCopy } from './save-copy';

test('a copy that fails on the way leaves the file that it was to replace, and nothing else', async () => {
  const folder = tempDir();
  const target = join(folder, 'report.txt');
  writeFileSync(target, 'last week');
  // Like a full disk, a folder as the source fails only once the target is open.
  await expect(saveCopy(folder, target)).rejects.toThrow();
  expect(readFileSync(target, 'utf8')).toBe('last week');

  writeFileSync(join(folder, 'new.txt'), 'this week');
  await saveCopy(join(folder, 'new.txt'), target);
  expect(readFileSync(target, 'utf8')).toBe('this week');
  // Windows replaces no file that a program has open, and no system a folder.
  mkdirSync(join(folder, 'open.txt'));
  await expect(saveCopy(target, join(folder, 'open.txt'))).rejects.toThrow(
    '“open.txt” could not be replaced',
  );
  expect(readdirSync(folder)).toHaveLength(3);
});

test('a copy saved over a link reaches the file that it leads to', async () => {
  needs('links to files');
  const folder = tempDir();
  const [source, target, link] = ['new.txt', 'report.txt', 'link.txt'].map((name) => join(folder, name));
  writeFileSync(source!, 'this week');
  writeFileSync(target!, 'last week');
  symlinkSync(target!, link!);
  await saveCopy(source!, link!);
  expect(readFileSync(target!, 'utf8')).toBe('this week');
});
