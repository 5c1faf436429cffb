/*
 * Checks when a memory index that appears after the launch counts as a change.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { expect, test } from 'vitest';
import { getMemoryDir } from '../../config/config-dir';
import { rememberStartupFiles } from './startup-files';

test("an index of the memory is the engine's own for as long as the engine takes to start", () => {
  // Must run before the index is written, since the absence of the file is noted here.
  const haveChanged = rememberStartupFiles({});
  const index = join(getMemoryDir(), MEMORY_INDEX_FILE);
  const written = new Date(Date.now() + 60_000);
  mkdirSync(getMemoryDir(), { recursive: true });
  writeFileSync(index, '- Likes tea');
  utimesSync(index, written, written);
  expect(haveChanged(undefined)).toBe(false);
  // One millisecond either side of the file's time shows the boundary.
  expect(haveChanged(written.getTime() + 1)).toBe(false);
  expect(haveChanged(written.getTime() - 1)).toBe(true);
});
