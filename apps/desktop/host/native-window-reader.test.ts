import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { findNativeWindowReader } from './native-window-reader';

const STAND_IN = `#!/bin/sh
while read -r question; do
  case "$question" in
    active-window) echo '{"value":{"id":'$$',"bounds":{"x":0,"y":0,"width":1,"height":1},"owner":{"bundleId":"","name":"","processId":1,"path":""}}}' ;;
    'window-text 7 1 2 3 4') echo '{"value":null}' ;;
    *) echo '{"error":"No permission"}' ;;
  esac
done
`;

test('one reader answers every question, and is replaced when it has ended', async () => {
  needs('/bin/sh');
  const resources = tempDir();
  expect(findNativeWindowReader(resources)).toBeUndefined();
  mkdirSync(join(resources, 'native'));
  writeFileSync(join(resources, 'native/window-reader'), STAND_IN, { mode: 0o755 });
  const reader = findNativeWindowReader(resources)!;
  const readPid = async () => (await reader.readActiveWindow())?.id ?? 0;

  const [pid, second] = await Promise.all([readPid(), readPid()]);
  onTestFinished(async () => void process.kill(await readPid()));
  const limits = { maxChars: 1, maxNodes: 2, maxDepth: 3, timeoutMs: 4 };
  expect(await reader.readWindowText(7, limits)).toBeNull();
  await expect(reader.readWindowText(8, limits)).rejects.toThrow('No permission');
  expect([second, await readPid()]).toEqual([pid, pid]);

  process.kill(pid);
  await expect.poll(() => readPid()).not.toBe(pid);
});
