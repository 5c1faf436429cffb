/*
 * Implements the dialogs facet on top of two ways to show a dialog. File pickers go through pick,
 * which works out the starting folder, tries the system's picker and falls back to a window of the
 * host; message boxes use such a window directly.
 */
import type { FilePickerContent } from '@ostral/contract/host-dialog';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { DialogsFacet, FileDialogOptions } from '../../facets/dialogs';
import { runCommand } from '../system-command';
import type { DialogWindows } from './dialog-windows';
import { startingPoint } from './folder-listing';
import { nativePickerCommand, runNativePicker } from './native-file-picker';

const DEFAULT_TITLES = { file: 'Open File', files: 'Open Files', folder: 'Choose Folder', save: 'Save File' };

/** The system's file dialogs where it has them, and the host's own windows for everything else. */
export function createChromiumDialogs(
  windows: DialogWindows,
  areaOf: (parentId: number | undefined) => Rectangle,
): DialogsFacet {
  async function pick(mode: FilePickerContent['mode'], options: FileDialogOptions = {}): Promise<string[]> {
    const { title = DEFAULT_TITLES[mode], filters = [], defaultPath, parentId } = options;
    const { folder, name } = await startingPoint(defaultPath);
    // A proposed name makes sense only when saving, so the other modes keep just the folder.
    const filePicker = { mode, title, filters, folder, name: mode === 'save' ? name : '' };
    const command = nativePickerCommand(process.platform, filePicker);
    // The host's window opens when there is no native command or its run yields null or undefined.
    // An empty list counts as an answer and opens nothing more.
    const answer =
      (command && (await runNativePicker(command, runCommand))) ??
      (await windows.show({ filePicker }, areaOf(parentId)));
    // A closed window answers null, which becomes an empty list here and null in openFolder and
    // saveFile.
    return Array.isArray(answer) ? answer : [];
  }

  return {
    openFiles: (options) => pick(options?.multiple ? 'files' : 'file', options),
    openFolder: async (options) => (await pick('folder', options))[0] ?? null,
    saveFile: async (options) => (await pick('save', options))[0] ?? null,
    async showMessageBox({ parentId, ...messageBox }) {
      const answer = await windows.show({ messageBox }, areaOf(parentId));
      return typeof answer === 'number' ? answer : (messageBox.cancelId ?? 0);
    },
  };
}
