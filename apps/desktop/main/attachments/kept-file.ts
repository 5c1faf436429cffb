import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { isAbsolute, relative, sep } from 'node:path';
import type { FileAttachmentType } from '@ostral/core/files/file-attachment';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { readLatestSidecar } from '@ostral/shared/sessions/latest-sidecar';
import { getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';

export interface KeptFile {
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
  /** Of an attachment. */
  type?: FileAttachmentType;
  /** The user's own file. A result has one only where the chat keeps a copy of it. */
  originalPath?: string;
  /** Of the user's own file, when they attached it. */
  modifiedAt?: number;
  /** Of the copy as it was made, where that differs from the file. */
  size?: number;
}

/** Of what the user attached, and then of what the agent handed over. */
export function listSources({ workspaceRootPath, sessionId }: Omit<KeptFile, 'ref'>): Source[] {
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

export const findSource = (kept: KeptFile) => listSources(kept).find(({ ref }) => ref === kept.ref);

export const statOf = (path: string) => stat(path).catch(() => undefined);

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
export async function isAsCopied({ originalPath = '', modifiedAt }: Source, path: string): Promise<boolean> {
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
