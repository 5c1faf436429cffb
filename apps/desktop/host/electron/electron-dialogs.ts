/*
 * Shows the open, save and message dialogs and carries the folder of the last choice from one file
 * dialog to the next through a small file in the user data folder. Since that folder is kept on
 * disk and not in a variable, it outlives a restart and is shared by facets created separately. A
 * failure to read or write it does not stop the dialog.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { app, type BrowserWindow, dialog, type OpenDialogOptions } from 'electron';
import type { DialogsFacet, FileDialogOptions } from '../facets/dialogs';

/**
 * Callers must cope with undefined: the dialogs here then open without a parent window.
 */
export type FindWindow = (id: number | undefined) => BrowserWindow | undefined;

const lastFolderPath = () => join(app.getPath('userData'), 'last-folder');

/**
 * Electron begins each dialog in Downloads, and people expect the folder of their last choice. One that was told where
 * to begin does not count: its folder is the application's choice.
 */
function startAt(place: string | undefined): string | undefined {
  try {
    // An absolute place wins over the stored folder, a bare file name lands inside it, and no
    // place gives the folder itself. With /home/work stored, chart.png becomes
    // /home/work/chart.png.
    return resolve(readFileSync(lastFolderPath(), 'utf8'), place ?? '');
  } catch {
    // Nothing is stored yet or it can't be read, so the caller's place stands, and undefined
    // leaves the start to Electron.
    return place;
  }
}

function rememberFolderOf(choice: string): void {
  try {
    // The parent of the choice is stored, so picking the folder /home/work makes the next dialog
    // begin in /home.
    writeFileSync(lastFolderPath(), dirname(choice));
  } catch {
    // The next dialog begins where this one did.
  }
}

export function createElectronDialogs(findWindow: FindWindow): DialogsFacet {
  async function open(
    { parentId, defaultPath, ...rest }: FileDialogOptions,
    properties: OpenDialogOptions['properties'],
  ) {
    const parent = findWindow(parentId);
    const options = { ...rest, defaultPath: startAt(defaultPath), properties };
    const { canceled, filePaths } = await (parent
      ? dialog.showOpenDialog(parent, options)
      : dialog.showOpenDialog(options));
    const [first] = filePaths;
    if (canceled || !first) return [];
    if (!defaultPath) rememberFolderOf(first);
    return filePaths;
  }

  return {
    openFiles: ({ multiple, ...options } = {}) =>
      open(options, multiple ? ['openFile', 'multiSelections'] : ['openFile']),
    // A cancelled dialog gives an empty list, whose missing first entry becomes null.
    openFolder: async (options = {}) =>
      (await open(options, ['openDirectory', 'createDirectory']))[0] ?? null,
    async saveFile({ parentId, defaultPath, ...rest } = {}) {
      const parent = findWindow(parentId);
      const options = { ...rest, defaultPath: startAt(defaultPath) };
      const { canceled, filePath } = await (parent
        ? dialog.showSaveDialog(parent, options)
        : dialog.showSaveDialog(options));
      if (canceled || !filePath) return null;
      // A save is remembered even if a default path came with it, which can be a bare file name
      // such as chart.png.
      rememberFolderOf(filePath);
      return filePath;
    },
    async showMessageBox({ parentId, ...content }) {
      const parent = findWindow(parentId);
      // The content is spread last, so a caller's cancelId replaces the 0, with which dismissing
      // the box counts as its first button.
      const options = { cancelId: 0, ...content };
      return (await (parent ? dialog.showMessageBox(parent, options) : dialog.showMessageBox(options)))
        .response;
    },
  };
}
