import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { ipcClient } from '../bridge-client/ipc-client';
import type { PlatformActions } from '../platform/platform-actions';
import { sessionStore } from '../stores/session/session-store';
import { toastFailure } from '../ui/toast-failure';

/** A path that begins with "./" starts where the session's agent works. */
function fromWorkingDirectory(path: string, sessionId: string): string {
  const session = sessionStore.getSession(sessionId);
  const folder = session?.workingDirectory || session?.sessionFolderPath;
  return folder && path.startsWith('./') ? folder + path.slice(1) : path;
}

/** The window's actions, taught to resolve a reference such as "downloads/a.pdf" in one session's folder. */
export function withSessionFileActions(outer: PlatformActions, sessionId: string): PlatformActions {
  function reader<Content>(
    readRef: (sessionId: string, ref: string) => Promise<Content>,
    readPath: (path: string) => Promise<Content>,
  ) {
    return (path: string) =>
      isSessionFileRef(path) ? readRef(sessionId, path) : readPath(fromWorkingDirectory(path, sessionId));
  }

  function opener(
    openRef: (sessionId: string, ref: string) => Promise<unknown>,
    openPath?: (path: string) => void,
  ) {
    return (path: string): void => {
      if (!isSessionFileRef(path)) openPath?.(fromWorkingDirectory(path, sessionId));
      else openRef(sessionId, path).catch((error: unknown) => toastFailure('Could not open file', error));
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
