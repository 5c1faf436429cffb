import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { normalizePathForComparison } from '@ostral/shared/paths/compare-paths';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { validateFilePath } from '../platform/validate-file-path';
import { isAsCopied, isAttachment, type KeptFile, listSources, locateKeptFile, statOf } from './kept-file';
import { findOwnFile } from './own-file';

/** Windows takes either slash, and agents write both. */
const comparable = (path: string) => normalizePathForComparison(fromGitBash(path).normalize());

/**
 * For a page that may not look at the place of the user's own file: the reference of a copy that the chat keeps, which leads
 * there. One that `isCurrent` can also be shown in place of the file. Throws once that is gone: a path means what lies there,
 * and never what was attached from there before the agent worked on it.
 */
export async function findCopy(
  session: Omit<KeptFile, 'ref'>,
  path: string,
): Promise<{ ref: string; isCurrent: boolean; modifiedAt: number } | undefined> {
  const wanted = comparable(path);
  const copies = listSources(session).filter(
    ({ originalPath }) => originalPath && comparable(originalPath) === wanted,
  );
  const latest = copies.at(-1);
  if (!latest?.originalPath) return undefined;
  await findFolder(dirname(latest.originalPath));
  if (isOutOfReach(latest.originalPath)) return undefined;
  const { size, mtimeMs: modifiedAt } = await stat(latest.originalPath);
  for (const copy of copies.reverse()) {
    const place = join(getSessionPath(session.workspaceRootPath, session.sessionId), copy.ref);
    const isUnchanged = (await statOf(place))?.size === (copy.size ?? size);
    if (isUnchanged && (await isAsCopied(copy, place))) return { ref: copy.ref, isCurrent: true, modifiedAt };
  }
  return { ref: latest.ref, isCurrent: false, modifiedAt };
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
