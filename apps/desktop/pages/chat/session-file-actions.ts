import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { type PlatformActions, withPlaces } from '../platform/platform-actions';
import { resolvePath } from '../platform/resolve-path';
import { readFileTime } from '../platform/use-file-time';
import { sessionStore } from '../stores/session/session-store';
import { toastFailure } from '../ui/toast-failure';

/** A relative path starts where the session's agent works. */
function fromWorkingDirectory(path: string, sessionId: string): string {
  const session = sessionStore.getSession(sessionId);
  const place = resolvePath(session?.workingDirectory || session?.sessionFolderPath, path);
  return followRenamedFolder(place, session?.folders);
}

/** Fails as the first way does. */
const readEither = <Content>(read: () => Promise<Content>, readElsewhere: () => Promise<Content>) =>
  read().catch((error: unknown) =>
    readElsewhere().catch(() => {
      throw error;
    }),
  );

const canRead = (path: string) =>
  ipcClient.readFileStats(path).then(
    () => true,
    () => false,
  );

/** A relative path in an answer starts where its agent worked, whichever folder the user has chosen since. */
export function withAnswerFolder(outer: PlatformActions, folder: string | undefined): PlatformActions {
  return withPlaces(outer, (path) => (isSessionFileRef(path) ? path : resolvePath(folder, path)));
}

/**
 * The window's actions, taught to resolve a relative path. What reads like a reference, such as "downloads/a.pdf", is
 * looked for in the session's own folder first. Any other path means the file that lies there now, and no copy of the chat's.
 */
export function withSessionFileActions(outer: PlatformActions, sessionId: string): PlatformActions {
  /** A page may not look everywhere, but a file of the chat can be reached through its copy. */
  const findCopy = (path: string) => rpc('session.findCopy', { sessionId, path });

  function reader<Content>(
    readRef: (sessionId: string, ref: string) => Promise<Content>,
    readPath: (path: string) => Promise<Content>,
  ) {
    return async (path: string) => {
      const place = fromWorkingDirectory(path, sessionId);
      if (isSessionFileRef(path))
        return readEither(
          () => readRef(sessionId, path),
          () => readPath(place),
        );
      return readPath(place).catch(async (error: unknown) => {
        const copy = await findCopy(place);
        if (copy?.isCurrent) return readRef(sessionId, copy.ref);
        throw error;
      });
    };
  }

  function opener(
    openRef: (sessionId: string, ref: string) => Promise<unknown>,
    openPath?: (path: string) => void,
  ) {
    const openKept = async (ref: string, place: string) =>
      openRef(sessionId, ref).catch((error: unknown) => {
        if (!openPath || !sessionStore.getSession(sessionId)?.workingDirectory) throw error;
        openPath(place);
      });
    async function openLying(place: string) {
      const copy = (await canRead(place)) ? null : await findCopy(place);
      if (copy) await openRef(sessionId, copy.ref);
      else openPath?.(place);
    }
    return (path: string): Promise<void> => {
      const place = fromWorkingDirectory(path, sessionId);
      const opened = isSessionFileRef(path) ? openKept(path, place) : openLying(place);
      return opened.then(
        () => {},
        (error: unknown) => toastFailure('Could not open file', error),
      );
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
    onReadFileStats: reader(ipcClient.readSessionFileStats, (path) => readFileTime(sessionId, path)),
    onOpenFile: opener(ipcClient.openSessionFile, outer.onOpenFile),
    onOpenFileExternal: opener(ipcClient.openSessionFile, outer.onOpenFileExternal),
    onRevealInFinder: opener(ipcClient.showSessionFileInFolder, outer.onRevealInFinder),
  };
}
