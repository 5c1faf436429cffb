/*
 * Feeds made-up exit codes and outputs through the parser, without opening a dialog, and checks
 * that a cancelled dialog stays distinct from a failed one.
 */
import { expect, test } from 'vitest';
import { nativePickerCommand, runNativePicker } from './native-file-picker';

const picker = { mode: 'save' as const, title: 'Save', folder: '/docs', name: `it's "a".pdf`, filters: [] };

test.each([
  ['win32', 0, 'C:\\a.pdf\r\nC:\\b.pdf\r\n', ['C:\\a.pdf', 'C:\\b.pdf']],
  ['darwin', 0, '\n', []],
  ['darwin', 1, '', undefined],
  ['linux', 1, '', []],
  ['linux', 255, '', undefined],
] as const)('%s: exit code %i with %j gives %j', async (platform, exitCode, output, paths) => {
  // The stubbed search keeps the Linux cases independent of an installed zenity.
  const command = nativePickerCommand(platform, picker, () => '/usr/bin/zenity')!;
  expect(await runNativePicker(command, async () => ({ exitCode, output }))).toEqual(paths);
});
