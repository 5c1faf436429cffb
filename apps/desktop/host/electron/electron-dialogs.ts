import { type BrowserWindow, dialog, type OpenDialogOptions } from 'electron';
import type { DialogsFacet, FileDialogOptions } from '../facets/dialogs';

export type FindWindow = (id: number | undefined) => BrowserWindow | undefined;

export function createElectronDialogs(findWindow: FindWindow): DialogsFacet {
  async function open({ parentId, ...rest }: FileDialogOptions, properties: OpenDialogOptions['properties']) {
    const parent = findWindow(parentId);
    const options = { ...rest, properties };
    const { canceled, filePaths } = await (parent
      ? dialog.showOpenDialog(parent, options)
      : dialog.showOpenDialog(options));
    return canceled ? [] : filePaths;
  }

  return {
    openFiles: ({ multiple, ...options } = {}) =>
      open(options, multiple ? ['openFile', 'multiSelections'] : ['openFile']),
    openFolder: async (options = {}) =>
      (await open(options, ['openDirectory', 'createDirectory']))[0] ?? null,
    async saveFile({ parentId, ...options } = {}) {
      const parent = findWindow(parentId);
      const { canceled, filePath } = await (parent
        ? dialog.showSaveDialog(parent, options)
        : dialog.showSaveDialog(options));
      return canceled ? null : filePath || null;
    },
    async showMessageBox({ parentId, ...content }) {
      const parent = findWindow(parentId);
      const options = { cancelId: 0, ...content };
      return (await (parent ? dialog.showMessageBox(parent, options) : dialog.showMessageBox(options)))
        .response;
    },
  };
}
