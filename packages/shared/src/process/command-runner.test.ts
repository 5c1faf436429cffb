import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { runCommand } from './command-runner';

test('reports output and exit code, and rejects only for a missing program', async () => {
  expect(await runCommand('sh', ['-c', 'cat; echo no >&2; exit 3'], { input: 'é' })).toEqual({
    stdout: 'é',
    stderr: 'no\n',
    exitCode: 3,
    timedOut: false,
  });
  await expect(runCommand('no-such-program', [])).rejects.toMatchObject({ code: 'ENOENT' });
});

test('a time limit or too much output ends the command', async () => {
  expect(await runCommand('sleep', ['60'], { timeoutMs: 20 })).toMatchObject({
    exitCode: null,
    timedOut: true,
  });
  await expect(runCommand('yes', [], { maxOutputBytes: 1000 })).rejects.toThrow('more than 1000 bytes');
});

test('aborting ends the grandchildren too', async () => {
  const pidFile = join(tempDir(), 'pid');
  const abort = new AbortController();
  const script = 'sleep 60 & echo $! > "$0.new"; mv "$0.new" "$0"; wait';
  const running = runCommand('sh', ['-c', script, pidFile], { signal: abort.signal });
  await vi.waitUntil(() => existsSync(pidFile), 60_000);
  abort.abort(new Error('stopped'));
  await expect(running).rejects.toThrow('stopped');
  const state = async () =>
    (await runCommand('ps', ['-o', 'stat=', '-p', readFileSync(pidFile, 'utf8').trim()])).stdout;
  await expect.poll(state).toMatch(/^(Z|$)/);
});
