import { chmod, mkdir, readFile, realpath, stat } from 'node:fs/promises';
import { basename, isAbsolute, join, relative, sep } from 'node:path';
import type { Host } from '@ostral/host/host';
import { saveCopy } from '@ostral/host/save-copy';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { readLatestSidecar } from '@ostral/shared/sessions/latest-sidecar';
import { getOpenedAttachmentsPath } from '@ostral/shared/sessions/session-paths';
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
  /** The user's own file. A result has one only where the chat keeps a copy of it. */
  originalPath?: string;
  /** Of the user's own file, when they attached it. */
  modifiedAt?: number;
  /** Of the copy as it was made, where that differs from the file. */
  size?: number;
}

function findSource({ workspaceRootPath, sessionId, ref }: KeptFile): Source | undefined {
  const sidecar = readLatestSidecar(workspaceRootPath, sessionId);
  return [
    ...Object.values(sidecar?.entryExtensionsByUuid ?? {}).flatMap(
      (row) => row.ostralUserPresentation?.attachments ?? [],
    ),
    ...Object.values(sidecar?.sessionFileRefsByToolUseId ?? {}),
  ].find((file) => file.ref === ref);
}

const statOf = (path: string) => stat(path).catch(() => undefined);

async function isSameFile(own: string, copy: string): Promise<boolean> {
  const [one, other] = await Promise.all([readFile(own), readFile(copy)]);
  return one.equals(other);
}

interface Versions {
  /** What the message or card shows. */
  shown: string;
  /** The user's own file, where it is no longer what they attached. */
  changed?: string;
}

async function findVersions(path: string): Promise<Versions> {
  const kept = await locateKeptFile(path);
  const { originalPath, modifiedAt, size }: Source = (kept && findSource(kept)) ?? {};
  if (!originalPath) return { shown: path };
  const [own, copy] = await Promise.all([statOf(originalPath), statOf(path)]);
  if (!own?.isFile()) return { shown: path };
  const isCopyChanged = copy && copy.size !== (size ?? own.size);
  if (isCopyChanged && copy.mtimeMs > own.mtimeMs) return { shown: path };
  // Older chats have no time of the user's file, and their copies may be reduced pictures.
  const isUntouched =
    modifiedAt === undefined ? own.mtimeMs <= (copy?.mtimeMs ?? 0) : own.mtimeMs === modifiedAt;
  const isAsSent =
    isUntouched || (own.size === copy?.size && (await isSameFile(originalPath, path).catch(() => false)));
  return !isAttachment(kept) || isAsSent ? { shown: originalPath } : { shown: path, changed: originalPath };
}

/**
 * The user's own file in place of the copy that a chat keeps of it, since what they change in the copy is missing from their
 * file: for a result of the agent always, for an attachment while it is what was sent. A copy that was changed later than
 * the file stands for itself. Pass the real path.
 */
export async function findOwnFile(path: string): Promise<string> {
  return (await findVersions(path)).shown;
}

/**
 * The same for the user to go on with. Whether their own file is by now a newer version of what they attached, or another
 * document that has taken its name, only they can tell. Undefined when they call it off.
 */
export async function chooseFile(
  { dialogs }: Pick<Host, 'dialogs'>,
  parentId: number,
  verb: 'Open' | 'Show',
  path: string,
): Promise<string | undefined> {
  const { shown, changed } = await findVersions(path);
  if (!changed) return shown;
  const answer = await dialogs.showMessageBox({
    parentId,
    type: 'question',
    message: `“${basename(changed)}” has changed since you attached it.`,
    buttons: [`${verb} as It Is Now`, `${verb} as Attached`, 'Cancel'],
    cancelId: 2,
  });
  return [changed, path][answer];
}

/**
 * The same for a program in which the user may write. An attachment that is still as it was sent opens write-protected, and
 * so does the copy of a result: their own file has moved or changed, or was dropped into the chat, which hides its place, and
 * would lack what they add to the copy. The copy itself stays as it is, since an agent that copies it would copy the
 * protection, too.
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
  const source = findSource(kept);
  if (isAttachment(kept) ? source?.size !== copy.size : !source?.originalPath) return file;
  const folder = getOpenedAttachmentsPath(kept.workspaceRootPath, kept.sessionId);
  const shown = join(folder, basename(path));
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
