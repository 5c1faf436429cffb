/*
 * Checks the commands that the shell builds by catching them in a fake launcher, so no file
 * manager or browser opens. The last test uses the real launcher with commands that are bound to
 * fail.
 */
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { launchCommand } from './system-command';
import { createSystemShell } from './system-shell';

test('on Windows a link travels as data, never as part of the script', async () => {
  const launch = vi.fn<typeof launchCommand>();
  // As script source, the `$(calc)` and the part after the semicolon would each run a program.
  const url = 'https://example.com/?a=1&b=$(calc);calc';
  await createSystemShell('win32', launch).openExternal(url);

  const { args, env } = launch.mock.calls[0]![0];
  expect(args.join(' ')).not.toContain('calc');
  expect(env).toEqual({ OSTRAL_TARGET: url });
});

test('opens the folder when the file manager cannot select an item, and refuses a missing file', async () => {
  // Only the first launch, the one that selects the item, is rejected; the fallback after it
  // succeeds.
  const launch = vi.fn<typeof launchCommand>().mockRejectedValueOnce(new Error('no such service'));
  const shell = createSystemShell('linux', launch);
  const item = tempDir();

  await shell.showItemInFolder(item);
  expect(launch).toHaveBeenLastCalledWith({ command: 'xdg-open', args: [join(item, '..')] });
  // The path is checked before any launch, so the error is the file system's own.
  await expect(shell.openPath(join(item, 'gone'))).rejects.toThrow('ENOENT');
});

test('an opener that fails or is missing is reported', async () => {
  // So that a slow start is not taken for an opener that stays.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Restores the real timer even when an expectation fails.
  onTestFinished(() => void vi.useRealTimers());
  await expect(launchCommand({ command: join(tempDir(), 'none'), args: [] })).rejects.toThrow('ENOENT');
  // Node's own executable is sure to exist wherever the tests run.
  const failing = { command: process.execPath, args: ['-e', 'process.exit(1)'] };
  await expect(launchCommand(failing)).rejects.toThrow('code 1');
});
