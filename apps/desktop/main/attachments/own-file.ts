import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { chmod, mkdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { splitStoredName } from '@ostral/core/files/stored-name';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { saveCopy } from '@ostral/host/save-copy';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { findFolder, isOutOfReach, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { normalizePathForComparison } from '@ostral/shared/paths/compare-paths';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { readLatestSidecar } from '@ostral/shared/sessions/latest-sidecar';
import { getOpenedAttachmentsPath, getSessionPath } from '@ostral/shared/sessions/session-paths';
import { getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';
import { validateFilePath } from '../platform/validate-file-path';

interface KeptFile {
  workspaceRootPath: string;
  sessionId: string;
  /** The path in the session's folder. */
  ref: string;
}

/** Where in a chat's folder a file lies. Pass the real path. */
export async function locateKeptFile(path: string): Promise<KeptFile | undefined> {
  for (const { rootPath } of getWorkspaces()) {
    const sessions = await realpath(getWorkspaceSessionsPath(rootPath)).catch(() => undefined);
    const inside = sessions && relative(sessions, path);
    if (!inside || isAbsolute(inside)) continue;
    const [sessionId = '', ...segments] = inside.split(sep);
    if (sessionId !== '..') return { workspaceRootPath: rootPath, sessionId, ref: segments.join('/') };
  }
  return undefined;
}

/** What the user sent, as opposed to a result of the agent. */
export const isAttachment = (kept: KeptFile | undefined) => kept?.ref.startsWith('attachments/') ?? false;

interface Source {
  ref: string;
  /** The user's own file. A result has one only where the chat keeps a copy of it. */
  originalPath?: string;
  /** Of the user's own file, when they attached it. */
  modifiedAt?: number;
  /** Of the copy as it was made, where that differs from the file. */
  size?: number;
}

/** Of what the user attached, and then of what the agent handed over. */
function listSources({ workspaceRootPath, sessionId }: Omit<KeptFile, 'ref'>): Source[] {
  const sidecar = readLatestSidecar(workspaceRootPath, sessionId);
  const attached = Object.values(sidecar?.entryExtensionsByUuid ?? {}).flatMap(
    (row) => row.ostralUserPresentation?.attachments ?? [],
  );
  const handedOver = Object.values(sidecar?.sessionFileRefsByToolUseId ?? {});
  return [...attached.map(({ ref = '', ...file }) => ({ ...file, ref })), ...handedOver].map((source) => ({
    ...source,
    originalPath: source.originalPath && followRenamedFolder(source.originalPath, sidecar?.folders),
  }));
}

const findSource = (kept: KeptFile) => listSources(kept).find(({ ref }) => ref === kept.ref);

/** Windows takes either slash, and agents write both. */
const comparable = (path: string) => normalizePathForComparison(fromGitBash(path).normalize());

const statOf = (path: string) => stat(path).catch(() => undefined);

async function digestOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path)) hash.update(chunk);
  return hash.digest('hex');
}

/** A film is too much for the memory. */
async function isSameFile(own: string, copy: string): Promise<boolean> {
  const [one, other] = await Promise.all([digestOf(own), digestOf(copy)]);
  return one === other;
}

/** Whether the user's own file is still what the copy was made of. */
async function isAsCopied({ originalPath = '', modifiedAt }: Source, path: string): Promise<boolean> {
  const [own, copy] = await Promise.all([statOf(originalPath), statOf(path)]);
  if (!own) return false;
  // Older chats have no time of the user's file, and their copies may be reduced pictures.
  const isUntouched =
    modifiedAt === undefined
      ? own.mtimeMs <= (copy?.mtimeMs ?? 0)
      : // A program that syncs files can round their times.
        Math.abs(own.mtimeMs - modifiedAt) < 1;
  return (
    isUntouched || (own.size === copy?.size && (await isSameFile(originalPath, path).catch(() => false)))
  );
}

interface Found {
  file: string;
  /** Set where it is only the chat's copy of a file that is gone, or was dropped into the chat, which hides its place. */
  copy?: KeptFile;
}

async function find(path: string): Promise<Found> {
  const kept = await locateKeptFile(path);
  const source = kept && findSource(kept);
  if (!source) return { file: path };
  const { originalPath, size } = source;
  const folder = dirname(originalPath ?? path);
  await findFolder(folder, WAKE_MS);
  const own = originalPath && !isOutOfReach(folder) ? await statOf(originalPath) : undefined;
  const copy = await statOf(path);
  // Earlier versions had the user go on in the copy. That is their file by now.
  const isTheirs =
    copy && copy.size !== (size ?? own?.size ?? copy.size) && copy.mtimeMs > (own?.mtimeMs ?? 0);
  if (isTheirs) return { file: path };
  if (originalPath && own?.isFile()) return { file: originalPath };
  return { file: path, ...((originalPath || isAttachment(kept)) && { copy: kept }) };
}

/**
 * The user's own file in place of the copy that a chat keeps of it, since what they change in the copy is missing from their
 * file. The copy only where that is gone. Pass the real path.
 */
export const findOwnFile = async (path: string) => (await find(path)).file;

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

export const findFileToTake = async (path: string) => giveOwnName(await findOwnFile(path));

/**
 * The same for a program in which the user may write, with the copy write-protected: their own file would lack what they add
 * there. The copy itself stays as it is, since an agent that copies it would copy the protection, too.
 */
export async function findFileToOpen(path: string): Promise<string> {
  const { file, copy: kept } = await find(path);
  const copy = await statOf(path);
  if (!copy || !kept) return file;
  const { id, name } = splitStoredName(basename(path));
  const folder = join(getOpenedAttachmentsPath(kept.workspaceRootPath, kept.sessionId), id);
  const shown = join(folder, name);
  const opened = await statOf(shown);
  // The agent may have corrected a single figure since.
  if (opened && opened.mtimeMs < copy.mtimeMs) return file;
  if (!opened) {
    await mkdir(folder, { recursive: true });
    await saveCopy(path, shown);
    await chmod(shown, 0o444);
  }
  return shown;
}

/**
 * For a page that may not look at the place of the user's own file: the reference of a copy that the chat keeps, which leads
 * there. One that `isCurrent` can also be shown in place of the file. Throws once that is gone: a path means what lies there,
 * and never what was attached from there before the agent worked on it.
 */
export async function findCopy(
  session: Omit<KeptFile, 'ref'>,
  path: string,
): Promise<{ ref: string; isCurrent: boolean } | undefined> {
  const wanted = comparable(path);
  const copies = listSources(session).filter(
    ({ originalPath }) => originalPath && comparable(originalPath) === wanted && !isOutOfReach(originalPath),
  );
  const latest = copies.at(-1);
  if (!latest?.originalPath) return undefined;
  const own = await stat(latest.originalPath);
  for (const copy of copies.reverse()) {
    const place = join(getSessionPath(session.workspaceRootPath, session.sessionId), copy.ref);
    const isUnchanged = (await statOf(place))?.size === (copy.size ?? own.size);
    if (isUnchanged && (await isAsCopied(copy, place))) return { ref: copy.ref, isCurrent: true };
  }
  return { ref: latest.ref, isCurrent: false };
}

/** What a page shows: an attachment as it was sent, and a result as the user has it by now, where a page may read that. */
export async function findFileToShow(path: string): Promise<string> {
  if (isAttachment(await locateKeptFile(path))) return path;
  return validateFilePath(await findOwnFile(path)).catch(() => path);
}

/** The file that a chat shows for a path in it. */
export async function findReadableFile(path: string): Promise<string> {
  const realPath = await findFileToShow(await validateFilePath(path));
  const stats = await statOf(realPath);
  // Reading a pipe waits for its writer, and holds up all other work on files.
  if (stats && !stats.isFile()) throw new Error('Not a regular file');
  return realPath;
}
