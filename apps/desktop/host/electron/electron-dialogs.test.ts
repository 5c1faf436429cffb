/*
 * Runs a series of open and save dialogs against a mocked Electron and then checks the starting
 * folder that each call was given. The order of the calls matters, since the choice made in one
 * dialog decides where a later one begins.
 */
import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { dialog } from 'electron';
import { expect, test, vi } from 'vitest';
import { createElectronDialogs } from './electron-dialogs';

vi.mock('electron', () => ({
  app: { getPath: (name: string) => join(homedir(), name) },
  dialog: { showOpenDialog: vi.fn(), showSaveDialog: vi.fn() },
}));

test('a dialog begins where the last choice lay, also after a restart, unless it is told a folder', async () => {
  const [openDialog, saveDialog] = [vi.mocked(dialog.showOpenDialog), vi.mocked(dialog.showSaveDialog)];
  const at = (...path: string[]) => join(homedir(), ...path);
  // Without arguments this is a cancelled dialog, with canceled true and an empty list.
  const choose = (...filePaths: string[]) =>
    openDialog.mockResolvedValueOnce({ canceled: filePaths.length === 0, filePaths });
  // The folder has to exist, because a failed write of the last choice is swallowed and the later
  // dialogs would then not know it.
  mkdirSync(at('userData'));

  choose(at('work', 'a.txt'), at('work', 'b.txt'));
  await createElectronDialogs(() => undefined).openFiles({ multiple: true });
  const dialogs = createElectronDialogs(() => undefined);
  choose();
  await dialogs.openFolder();
  saveDialog.mockResolvedValueOnce({ canceled: false, filePath: at('charts', 'chart.png') });
  await dialogs.saveFile({ defaultPath: 'chart.png' });
  // This dialog was told its folder, so its choice must not count: the next one still begins in
  // charts, not in git.
  choose(at('git', 'bash.exe'));
  await dialogs.openFiles({ defaultPath: at('git') });
  choose();
  await dialogs.openFiles();

  // The open calls come first and the save call last, so the save dialog, third in time, is the
  // fifth entry.
  const begins = [...openDialog.mock.calls, ...saveDialog.mock.calls].map(([options]) => options);
  expect(begins).toMatchObject([
    { defaultPath: undefined },
    { defaultPath: at('work') },
    { defaultPath: at('git') },
    { defaultPath: at('charts') },
    { defaultPath: at('work', 'chart.png') },
  ]);
});
