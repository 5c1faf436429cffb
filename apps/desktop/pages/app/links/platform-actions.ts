import { ipcClient } from '../../bridge-client/ipc-client';
import { openLink } from '../../platform/open-link';
import type { PlatformActions } from '../../platform/platform-actions';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { openFile, openFileExternal } from './file-preview';

function revealInFolder(path: string): void {
  ipcClient.showInFolder(path).catch((error: unknown) =>
    rendererErrorReporter.reportError('Failed to show in folder', error, {
      'error.type': 'show_in_folder_failed',
    }),
  );
}

/** What a main window offers its screens. */
export const platformActions: Required<PlatformActions> = {
  onOpenFile: openFile,
  onOpenUrl: openLink,
  onOpenFileExternal: openFileExternal,
  onReadFile: (path) => ipcClient.readFile(path),
  onReadFileBinary: (path) => ipcClient.readFileBinary(path),
  onReadFileDataUrl: (path) => ipcClient.readFileDataUrl(path),
  onRevealInFinder: revealInFolder,
  onSaveFileAs: (path) => ipcClient.saveFileAs(path),
  onOpenFolderDialog: () => ipcClient.openFolderDialog(),
  onSetTrafficLightsVisible: (visible) => void ipcClient.setTrafficLightsVisible(visible),
};
