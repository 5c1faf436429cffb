import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import type { ComponentProps } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { ipcClient } from '../bridge-client/ipc-client';
import { usePlatformActionsContext } from '../platform/platform-actions';
import { appToast } from '../ui/app-toast';
import { isLink, ownPath, sessionLabel } from './file-record';

/** What can be done with one record. A link can only be opened. */
export interface FileGestures {
  open?: () => void;
  reveal?: () => void;
  startDrag?: () => void;
}

function reportFailure(title: string, operation: Promise<unknown>): void {
  operation.catch((error) => appToast.errorRich({ title, message: getUserErrorMessage(error) }));
}

/** A file inside its session's folder is addressed by its reference, which survives a move of the workspace. */
export function useFileGestures(file: WorkspaceFileItem): FileGestures {
  const { onOpenFile, onOpenUrl } = usePlatformActionsContext();
  const { url, sessionId, sessionRef, storedPath } = file;
  if (isLink(file) && url) return { open: () => onOpenUrl?.(url) };
  if (sessionRef) {
    return {
      open: () => reportFailure('Failed to open file', ipcClient.openSessionFile(sessionId, sessionRef)),
      reveal: () =>
        reportFailure('Failed to reveal file', ipcClient.showSessionFileInFolder(sessionId, sessionRef)),
      startDrag: () => ipcClient.startSessionFileDrag(sessionId, sessionRef),
    };
  }
  if (!storedPath) return {};
  return {
    open: () => onOpenFile?.(storedPath),
    reveal: () => reportFailure('Failed to reveal file', ipcClient.showInFolder(storedPath)),
    startDrag: () => ipcClient.startDrag(storedPath),
  };
}

/** The props of the button that stands for a file: a click opens, a right click reveals, a drag takes it along. */
export function fileButtonProps(
  file: WorkspaceFileItem,
  { open, reveal, startDrag }: FileGestures,
): ComponentProps<'button'> {
  return {
    title: `${ownPath(file) || file.name} · ${sessionLabel(file)}`,
    draggable: startDrag !== undefined,
    onClick: open,
    onContextMenu(event) {
      event.preventDefault();
      reveal?.();
    },
    onDragStart(event) {
      // The system's drag of the file replaces the page's own.
      event.preventDefault();
      startDrag?.();
    },
  };
}
