import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import type { PlatformActions } from '../platform/platform-actions';
import { resolvePath } from '../platform/resolve-path';
import { sessionStore } from '../stores/session/session-store';
import { toastFailure } from '../ui/toast-failure';

/** A relative path starts where the session's agent works. */
function fromWorkingDirectory(path: string, sessionId: string): string {
  const session = sessionStore.getSession(sessionId);
  return resolvePath(session?.workingDirectory || session?.sessionFolderPath, path);
}

/** What a row brought into the chat: the files that the user attached, or the one that the agent handed over. */
function filesOf(entry: SessionEntry): { ref?: string; originalPath?: string }[] {
  if (entry.type === 'user') return entry.ostral?.attachments ?? [];
  return blocksOf(entry).flatMap((block) => {
    const result = block.type === 'tool_use' && parseWorkResultToolCall(block.name, block.input);
    return result && result.variant === 'file' ? { ...result, ref: result.filePath } : [];
  });
}

/** Windows takes either slash, and agents write both. */
const comparable = (path = '') => path.normalize('NFC').replaceAll('\\', '/');

/** The reference of such a file by the path where it lies, which may be where no page may look. */
function refOfFileAt(path: string, sessionId: string): string | undefined {
  const files = sessionStore.getSession(sessionId)?.entries.flatMap(filesOf);
  return files?.findLast(({ originalPath }) => comparable(originalPath) === comparable(path))?.ref;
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

/** A table shows the rows that its answer was given with, whatever has become of their file since. */
export function withTableFiles(outer: PlatformActions, sessionId: string, uuid: string): PlatformActions {
  const reader = <Content>(read?: (path: string) => Promise<Content>) =>
    read &&
    (async (path: string) => {
      const kept = await rpc('session.findTableFile', { sessionId, uuid, path }).catch(() => null);
      return read(kept ?? path);
    });
  return {
    ...outer,
    onReadFile: reader(outer.onReadFile),
    onReadFileStats: reader(outer.onReadFileStats),
  };
}

/**
 * The window's actions, taught to resolve a relative path. What reads like a reference, such as "downloads/a.pdf", is
 * looked for in the session's own folder first. A file of the chat that cannot be reached by its path is by its reference.
 */
export function withSessionFileActions(outer: PlatformActions, sessionId: string): PlatformActions {
  function reader<Content>(
    readRef: (sessionId: string, ref: string) => Promise<Content>,
    readPath: (path: string) => Promise<Content>,
  ) {
    return async (path: string) => {
      const place = fromWorkingDirectory(path, sessionId);
      const ref = isSessionFileRef(path) ? path : refOfFileAt(place, sessionId);
      if (!ref) return readPath(place);
      const kept = () => readRef(sessionId, ref);
      const lying = () => readPath(place);
      return ref === path ? readEither(kept, lying) : readEither(lying, kept);
    };
  }

  function opener(
    openRef: (sessionId: string, ref: string) => Promise<unknown>,
    openPath?: (path: string) => void,
  ) {
    return async (path: string): Promise<void> => {
      const place = fromWorkingDirectory(path, sessionId);
      const ref = isSessionFileRef(path) ? path : refOfFileAt(place, sessionId);
      if (!ref || (ref !== path && (await canRead(place)))) {
        openPath?.(place);
        return;
      }
      await openRef(sessionId, ref).catch((error: unknown) => {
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
    onReadFileStats: reader(ipcClient.readSessionFileStats, outer.onReadFileStats ?? ipcClient.readFileStats),
    onOpenFile: opener(ipcClient.openSessionFile, outer.onOpenFile),
    onOpenFileExternal: opener(ipcClient.openSessionFile, outer.onOpenFileExternal),
    onRevealInFinder: opener(ipcClient.showSessionFileInFolder, outer.onRevealInFinder),
  };
}
