/*
 * Implements the actions that screens use to reach files, links and the window, through ipcClient,
 * the link opener and the file preview. Failures are handled in different ways: revealing a file
 * reports and swallows them, saving reports and passes them on.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { openLink } from '../../platform/open-link';
import type { PlatformActions } from '../../platform/platform-actions';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { openFile, openFileExternal } from './file-preview';

function revealInFolder(path: string): void {
  ipcClient
    .showInFolder(path)
    .catch((error: unknown) =>
      reportActionFailure('Failed to show in folder', 'show_in_folder_failed', error),
    );
}

async function saveFileAs(path: string) {
  try {
    return await ipcClient.saveFileAs(path);
  } catch (error) {
    reportActionFailure('Failed to save file', 'save_file_as_failed', error);
    // Without this the caller would take a failed save for a finished one.
    throw error;
  }
}

/** What a main window offers its screens. */
export const platformActions: Required<PlatformActions> = {
  onOpenFile: openFile,
  onOpenUrl: openLink,
  onOpenFileExternal: openFileExternal,
  // The read actions catch nothing, so a rejection reaches the viewer or screen that asked.
  onReadFile: (path) => ipcClient.readFile(path),
  onReadFileBinary: (path) => ipcClient.readFileBinary(path),
  onReadFileDataUrl: (path) => ipcClient.readFileDataUrl(path),
  onReadFileStats: (path) => ipcClient.readFileStats(path),
  onRevealInFinder: revealInFolder,
  onSaveFileAs: saveFileAs,
  onOpenFolderDialog: () => ipcClient.openFolderDialog(),
  onSetTrafficLightsVisible: (visible) => void ipcClient.setTrafficLightsVisible(visible),
};
