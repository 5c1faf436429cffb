import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { chmod, mkdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { splitStoredName } from '@ostral/core/files/stored-name';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import type { Host } from '@ostral/host/host';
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

interface Versions {
  /** What the message or card shows. */
  shown: string;
  /** The user's own file, where it is no longer what they attached. */
  changed?: string;
  /** The same, where it is gone. */
  gone?: string;
  /** The copy of a result, where their file says something else by now: the next report may have taken its name. */
  former?: string;
}

async function findVersions(path: string): Promise<Versions> {
  const kept = await locateKeptFile(path);
  const source = kept && findSource(kept);
  if (!source?.originalPath) return { shown: path };
  const { originalPath, size } = source;
  const folder = dirname(originalPath);
  await findFolder(folder, WAKE_MS);
  const own = isOutOfReach(folder) ? undefined : await statOf(originalPath);
  const copy = await statOf(path);
  if (!own?.isFile()) return { shown: path, gone: originalPath };
  const isOther =
    copy !== undefined &&
    copy.mtimeMs !== own.mtimeMs &&
    (copy.size !== (size ?? own.size) ||
      (!isAttachment(kept) && !(await isSameFile(originalPath, path).catch(() => true))));
  if (isOther && copy.mtimeMs > own.mtimeMs) return { shown: path };
  if (!isAttachment(kept)) return { shown: originalPath, ...(isOther && { former: path }) };
  return (await isAsCopied(source, path)) ? { shown: originalPath } : { shown: path, changed: originalPath };
}

/**
 * The user's own file in place of the copy that a chat keeps of it, since what they change in the copy is missing from their
 * file: for a result of the agent always, for an attachment while it is what was sent. A copy that was changed later than
 * the file stands for itself. Pass the real path.
 */
export async function findOwnFile(path: string): Promise<string> {
  return (await findVersions(path)).shown;
}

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

/** Whether the user's own file has changed since they attached it, or is gone. */
export async function hasOtherVersion(path: string): Promise<boolean> {
  const { changed, gone } = await findVersions(path);
  return Boolean(changed ?? gone);
}

/**
 * The same for the user to go on with. Whether their own file is by now a newer version of what they attached, or another
 * document that has taken its name, only they can tell. Nor does anybody know what was last in one that is gone: they, or
 * the agent, may have worked on it before it was moved, and the copy lacks that. Undefined when they call it off.
 */
export async function chooseFile(
  { dialogs }: Pick<Host, 'dialogs'>,
  parentId: number,
  verb: 'Open' | 'Show',
  path: string,
): Promise<string | undefined> {
  const { shown, changed, gone, former } = await findVersions(path);
  const ask = (message: string, ...choices: string[]) =>
    dialogs.showMessageBox({
      parentId,
      type: 'question',
      message,
      buttons: [...choices.map((choice) => `${verb} ${choice}`), 'Cancel'],
      cancelId: choices.length,
    });
  if (changed) {
    const message = `“${basename(changed)}” has changed since you attached it.`;
    return [changed, path][await ask(message, 'as It Is Now', 'as Attached')];
  }
  if (former) {
    const message = `“${basename(shown)}” has changed since it was handed over.`;
    return [shown, former][await ask(message, 'as It Is Now', 'as It Was')];
  }
  if (!gone) return shown;
  const what = isOutOfReach(dirname(gone)) ? 'cannot be reached now' : 'is no longer where it was';
  const message = `“${basename(gone)}” ${what}. The chat has a copy, which may be older.`;
  return [path][await ask(message, 'the Copy')];
}

/**
 * The same for a program in which the user may write. An attachment that is still as it was sent opens write-protected, and
 * so does the copy of a result: their own file has moved or changed, or was dropped into the chat, which hides its place, and
 * would lack what they add to the copy. One in which they have gone on since, as earlier versions had them do, is their file
 * by now. The copy itself stays as it is, since an agent that copies it would copy the protection, too.
 */
export async function chooseFileToOpen(
  host: Pick<Host, 'dialogs'>,
  parentId: number,
  path: string,
): Promise<string | undefined> {
  const file = await chooseFile(host, parentId, 'Open', path);
  const kept = file === path ? await locateKeptFile(path) : undefined;
  const copy = await statOf(path);
  if (!copy || !kept) return file;
  const { shown: current, gone } = await findVersions(path);
  const isTheirs = isAttachment(kept) ? findSource(kept)?.size !== copy.size : current === path && !gone;
  if (isTheirs) return file;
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
