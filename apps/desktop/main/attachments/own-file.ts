import { chmod, mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isWrittenIn } from '@ostral/core/files/file-attachment';
import { splitStoredName } from '@ostral/core/files/stored-name';
import { saveCopy } from '@ostral/host/save-copy';
import { findFolder, isOutOfReach, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { getOpenedAttachmentsPath } from '@ostral/shared/sessions/session-paths';
import { findSource, isAsCopied, isAttachment, type KeptFile, locateKeptFile, statOf } from './kept-file';

// A file that a chat shows opens as the user's own, and as the chat's copy, write-protected, only where that is gone, or no longer
// the picture or PDF that they sent.

interface Found {
  /** Where the user's own file lies. That of the copy where it is gone, or was dropped into the chat, which hides its place. */
  place: string;
  /** Set where the chat's copy is to be opened in its stead. */
  copy?: KeptFile;
}

/** Pass the real path. */
async function find(path: string): Promise<Found> {
  const kept = await locateKeptFile(path);
  const source = kept && findSource(kept);
  if (!source) return { place: path };
  const { originalPath, size, type } = source;
  const folder = dirname(originalPath ?? path);
  await findFolder(folder, WAKE_MS);
  const own = originalPath && !isOutOfReach(folder) ? await statOf(originalPath) : undefined;
  const copy = await statOf(path);
  // Earlier versions had the user go on in the copy. That is their file by now.
  const isTheirs =
    copy && copy.size !== (size ?? own?.size ?? copy.size) && copy.mtimeMs > (own?.mtimeMs ?? 0);
  if (isTheirs) return { place: path };
  if (!originalPath || !own?.isFile())
    return { place: path, ...((originalPath || isAttachment(kept)) && { copy: kept }) };
  const isAnother = copy && !isWrittenIn(type) && !(await isAsCopied(source, path));
  return { place: originalPath, ...(isAnother && { copy: kept }) };
}

/** For whoever looks for the file in its folder. */
export const findOwnFile = async (path: string) => (await find(path)).place;

/** For whoever gets the file itself: the same under the name that the user knows it by. Pass the real path. */
export async function giveOwnName(file: string): Promise<string> {
  const { id, name } = splitStoredName(basename(file));
  const kept = id ? await locateKeptFile(file) : undefined;
  if (!kept) return file;
  const folder = join(getOpenedAttachmentsPath(kept.workspaceRootPath, kept.sessionId), id, 'taken');
  await mkdir(folder, { recursive: true });
  await saveCopy(file, join(folder, name));
  return join(folder, name);
}

export async function findFileToTake(path: string): Promise<string> {
  const { place, copy } = await find(path);
  return giveOwnName(copy ? path : place);
}

/**
 * For a program in which the user may write, with the copy write-protected: their own file would lack what they add there. The
 * copy itself stays as it is, since an agent that copies it would copy the protection, too.
 */
export async function findFileToOpen(path: string): Promise<string> {
  const { place, copy: kept } = await find(path);
  const copy = await statOf(path);
  if (!copy || !kept) return place;
  const { id, name } = splitStoredName(basename(path));
  const folder = join(getOpenedAttachmentsPath(kept.workspaceRootPath, kept.sessionId), id);
  const shown = join(folder, name);
  const opened = await statOf(shown);
  // The agent may have corrected a single figure since.
  if (opened && opened.mtimeMs < copy.mtimeMs) return path;
  if (!opened) {
    await mkdir(folder, { recursive: true });
    await saveCopy(path, shown);
    await chmod(shown, 0o444);
  }
  return shown;
}
