import { mkdtempSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { removeFolder } from './remove-folder';

const folders: string[] = [];

afterAll(async () => {
  await Promise.all(folders.map(removeFolder));
});

/** A fresh folder. It is removed after the last test of the file, when nothing works in it any more. */
export function tempDir(): string {
  const dir = realpathSync(mkdtempSync(join(tmpdir(), 'ostral-test-')));
  folders.push(dir);
  return dir;
}
