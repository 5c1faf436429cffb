import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { getUserErrorMessage } from '../bridge-client/errors';
import { ipcClient } from '../bridge-client/ipc-client';
import type { PlatformActions } from '../platform/platform-actions';
import { appToast } from '../ui/app-toast';

/** The window's actions, taught to resolve a reference such as "downloads/a.pdf" in one session's folder. */
export function withSessionFileActions(outer: PlatformActions, sessionId: string): PlatformActions {
  function reader<Content>(
    readRef: (sessionId: string, ref: string) => Promise<Content>,
    readPath: (path: string) => Promise<Content>,
  ) {
    return (path: string) => (isSessionFileRef(path) ? readRef(sessionId, path) : readPath(path));
  }

  function opener(
    openRef: (sessionId: string, ref: string) => Promise<unknown>,
    openPath?: (path: string) => void,
  ) {
    return (path: string): void => {
      if (!isSessionFileRef(path)) openPath?.(path);
      else
        openRef(sessionId, path).catch((error: unknown) =>
          appToast.error('Could not open file', { description: getUserErrorMessage(error) }),
        );
    };
  }

  return {
    ...outer,
    onReadFile: reader(ipcClient.readSessionFile, outer.onReadFile ?? ipcClient.readFile),
    onReadFileBinary: reader(
      ipcClient.readSessionFileBinary,
      outer.onReadFileBinary ?? ipcClient.readFileBinary,
    ),
    onReadFileDataUrl: reader(
      ipcClient.readSessionFileDataUrl,
      outer.onReadFileDataUrl ?? ipcClient.readFileDataUrl,
    ),
    onOpenFile: opener(ipcClient.openSessionFile, outer.onOpenFile),
    onOpenFileExternal: opener(ipcClient.openSessionFile, outer.onOpenFileExternal),
    onRevealInFinder: opener(ipcClient.showSessionFileInFolder, outer.onRevealInFinder),
  };
}
