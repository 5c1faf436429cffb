import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { ipcClient } from '../bridge-client/ipc-client';
import type { PlatformActions } from '../platform/platform-actions';
import { resolvePath } from '../platform/resolve-path';
import { sessionStore } from '../stores/session/session-store';
import { toastFailure } from '../ui/toast-failure';

/** A relative path starts where the session's agent works. */
function fromWorkingDirectory(path: string, sessionId: string): string {
  const session = sessionStore.getSession(sessionId);
  return resolvePath(session?.workingDirectory || session?.sessionFolderPath, path);
}

/**
 * The window's actions, taught to resolve a relative path. What reads like a reference, such as "downloads/a.pdf", is
 * looked for in the session's own folder first.
 */
export function withSessionFileActions(outer: PlatformActions, sessionId: string): PlatformActions {
  function reader<Content>(
    readRef: (sessionId: string, ref: string) => Promise<Content>,
    readPath: (path: string) => Promise<Content>,
  ) {
    return async (path: string) => {
      const place = fromWorkingDirectory(path, sessionId);
      if (!isSessionFileRef(path)) return readPath(place);
      return readRef(sessionId, path).catch((error: unknown) =>
        readPath(place).catch(() => {
          throw error;
        }),
      );
    };
  }

  function opener(
    openRef: (sessionId: string, ref: string) => Promise<unknown>,
    openPath?: (path: string) => void,
  ) {
    return (path: string): void => {
      const place = fromWorkingDirectory(path, sessionId);
      if (!isSessionFileRef(path)) {
        openPath?.(place);
        return;
      }
      openRef(sessionId, path).catch((error: unknown) => {
        if (openPath && sessionStore.getSession(sessionId)?.workingDirectory) openPath(place);
        else toastFailure('Could not open file', error);
      });
    };
  }

  /** The save dialog knows no session, so it gets a whole path. */
  async function saveAs(path: string) {
    const stats =
      isSessionFileRef(path) &&
      (await ipcClient.readSessionFileStats(sessionId, path).catch(() => undefined));
    const place = stats
      ? resolvePath(sessionStore.getSession(sessionId)?.sessionFolderPath, path)
      : fromWorkingDirectory(path, sessionId);
    return outer.onSaveFileAs?.(place) ?? { saved: false };
  }

  return {
    ...outer,
    onSaveFileAs: outer.onSaveFileAs && saveAs,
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
