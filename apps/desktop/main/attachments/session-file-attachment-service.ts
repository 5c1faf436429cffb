/*
 * Turns references such as attachments/report.pdf into real paths in a session's folders, reads
 * what lies there as text, bytes or a data URL, and adds files by import or creation. Reading goes
 * through resolveSessionFilePath, which settles links before it compares folders, and then through
 * a check for a regular file. Adding goes through addFile, which answers with the reference of the
 * new file. A stored attachment takes either road: it is resolved where a reference is known or
 * can be recovered, and imported otherwise.
 */
import { randomUUID } from 'node:crypto';
import { constants, copyFile, readFile, realpath, stat, utimes, writeFile } from 'node:fs/promises';
import { basename, isAbsolute, join, relative } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { textOf } from '@ostral/core/files/decode-text';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { pickDefined } from '@ostral/core/records/pick';
import {
  parseSessionFileRef,
  type SessionFileRef,
  type SessionFileRefPrefix,
} from '@ostral/core/transcript/session-file-ref';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { normalizePath, pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { findByReading } from '@ostral/shared/paths/find-by-reading';
import { isSensitivePath } from '@ostral/shared/paths/sensitive-paths';
import { validateSessionId } from '@ostral/shared/sessions/session-id';
import { ensureSessionDir, getSessionPath } from '@ostral/shared/sessions/session-paths';
import { failureMessage } from '../ipc/failure-message';
import { createUnderFreeName, inferMimeType } from './session-file-names';
import { type SessionFileFailure, type SessionFileResult, sessionFileFailure } from './session-file-result';
import { findFileToShow } from './shown-file';

export interface SessionLocation {
  workspaceRootPath: string;
  sessionId: string;
}

type RefInput = SessionLocation & { ref: string };
type NewFileInput = SessionLocation & { destination?: SessionFileRefPrefix; name?: string };
type StoredInput = SessionLocation & { attachment: StoredAttachment };

export interface ResolvedSessionFile {
  ref: SessionFileRef;
  path: string;
  name: string;
  mimeType: string;
  size: number;
}

/** An attachment that carries its place on disk instead of its content. */
export type ModelAttachment = FileAttachment &
  Pick<
    StoredAttachment,
    'storedPath' | 'originalPath' | 'modifiedAt' | 'markdownPath' | 'unreadable' | 'wasResized' | 'pageCount'
  > & {
    ref: SessionFileRef;
  };

type FileResult = SessionFileResult<ResolvedSessionFile>;

/**
 * ENOENT keeps its own code whatever the caller was doing, so an import whose source is gone
 * answers file_missing and not write_failed.
 */
function toFailure(error: unknown, code: 'read_failed' | 'write_failed'): SessionFileFailure {
  if (getErrorCode(error) === 'ENOENT') return sessionFileFailure('file_missing');
  return sessionFileFailure(code, failureMessage(error, 'Unknown error'));
}

/**
 * The id is checked before it becomes part of a path. The folder must exist on return, since
 * resolveSessionFilePath asks for its real path at once.
 */
function ensurePrefixFolder(
  { workspaceRootPath, sessionId }: SessionLocation,
  prefix: SessionFileRefPrefix,
): string {
  validateSessionId(sessionId);
  return join(ensureSessionDir(workspaceRootPath, sessionId), prefix);
}

function resolvedFile(ref: SessionFileRef, path: string, size: number): FileResult {
  return { ok: true, ref, path, name: basename(path), mimeType: inferMimeType(path), size };
}

/** The real path behind a reference, which need not exist. A link may not lead out of the reference's folder. */
async function resolveSessionFilePath(
  input: RefInput,
): Promise<SessionFileResult<{ ref: SessionFileRef; path: string }>> {
  const parsed = parseSessionFileRef(input.ref);
  if (!parsed.ok) return parsed;
  try {
    // Both sides of the comparison below must be real paths. With a workspace that is reached
    // through a link, an unresolved folder would make its own files seem to lie outside.
    const folder = await realpath(ensurePrefixFolder(input, parsed.prefix));
    const candidate = await findByReading(join(folder, ...parsed.segments));
    // Where nothing exists, the path stays as built on the real folder. A missing file thus passes
    // the comparison, and the stat in resolveSessionAttachment reports it as file_missing.
    const path = await realpath(candidate).catch((error) => {
      if (getErrorCode(error) === 'ENOENT') return candidate;
      throw error;
    });
    return pathStartsWith(path, folder)
      ? { ok: true, ref: parsed.ref, path }
      : sessionFileFailure('access_denied');
  } catch (error) {
    return toFailure(error, 'read_failed');
  }
}

async function resolveSessionAttachment(input: RefInput): Promise<FileResult> {
  const resolved = await resolveSessionFilePath(input);
  if (!resolved.ok) return resolved;
  try {
    const stats = await stat(resolved.path);
    if (!stats.isFile())
      return sessionFileFailure('unsupported_type', 'Session file ref does not point to a file');
    return resolvedFile(resolved.ref, resolved.path, stats.size);
  } catch (error) {
    return toFailure(error, 'read_failed');
  }
}

/**
 * Makes a reader out of a conversion. The fields that `convert` returns are spread next to `ok`,
 * so it has to return an object, and an error that it throws becomes a failure like one of the
 * disk.
 */
function readAs<Data>(convert: (bytes: Buffer, mimeType: string) => Data) {
  return async (input: RefInput): Promise<SessionFileResult<Data>> => {
    const file = await resolveSessionAttachment(input);
    if (!file.ok) return file;
    try {
      // This may read the user's own file in place of the session's, while the MIME type remains
      // that of the resolved path.
      return { ok: true, ...convert(await readFile(await findFileToShow(file.path)), file.mimeType) };
    } catch (error) {
      return toFailure(error, 'read_failed');
    }
  };
}

/**
 * An empty name counts as none and gives way to the default. Errors are thrown here, so callers
 * have to await this within their own try block.
 */
async function addFile(
  input: NewFileInput,
  defaultName: string,
  create: (path: string) => Promise<void>,
): Promise<FileResult> {
  const { destination = 'downloads', name } = input;
  const path = await createUnderFreeName(ensurePrefixFolder(input, destination), name || defaultName, create);
  // The reference is built from the name that was free in the end: with report.pdf taken, it is
  // downloads/report-2.pdf.
  return resolvedFile(`${destination}/${basename(path)}`, path, (await stat(path)).size);
}

async function importExternalSessionAttachment(
  input: NewFileInput & { absolutePath: string },
): Promise<FileResult> {
  if (!isAbsolute(input.absolutePath))
    return sessionFileFailure('access_denied', 'Only absolute paths can be imported');
  try {
    const source = await realpath(input.absolutePath);
    // The real path is judged, so a link with a harmless name does not hide what it leads to.
    if (isSensitivePath(source))
      return sessionFileFailure('access_denied', 'Access denied: cannot import sensitive files');
    const stats = await stat(source);
    if (!stats.isFile()) return sessionFileFailure('unsupported_type', 'Only files can be imported');
    return await addFile(input, basename(source), async (path) => {
      // COPYFILE_EXCL fails with EEXIST on a taken name, which is the sign for createUnderFreeName
      // to try the next one. Times that cannot be set do not undo the import.
      await copyFile(source, path, constants.COPYFILE_EXCL);
      // It would seem to have been changed since the call that hands it over.
      await utimes(path, stats.atime, stats.mtime).catch(() => {});
    });
  } catch (error) {
    return toFailure(error, 'write_failed');
  }
}

async function createSessionAttachment(
  input: NewFileInput & { content: Uint8Array | string },
): Promise<FileResult> {
  try {
    // The wx flag does here what COPYFILE_EXCL does for an import: two writers cannot end up in
    // one file.
    return await addFile(input, `${randomUUID()}.bin`, (path) =>
      writeFile(path, input.content, { flag: 'wx' }),
    );
  } catch (error) {
    // The content comes from the caller, so there is no source that could be missing, and even
    // ENOENT counts as a failed write.
    return sessionFileFailure('write_failed', failureMessage(error, 'Unknown error'));
  }
}

/** The reference of a path in one of the session's file folders. */
export function recoverSessionFileRefFromStoredPath(
  workspaceRootPath: string,
  sessionId: string,
  storedPath: string,
): SessionFileRef | undefined {
  // `relative` would complete a relative path from the working directory of the process, and so
  // could find a reference by accident.
  if (!isAbsolute(storedPath)) return undefined;
  // The comparison goes by the text of the paths, without following links. A path outside the
  // session begins with .. here and yields no reference.
  const parsed = parseSessionFileRef(
    normalizePath(relative(getSessionPath(workspaceRootPath, sessionId), storedPath)),
  );
  return parsed.ok ? parsed.ref : undefined;
}

/** An attachment that was stored outside the session is copied in. */
async function resolveStoredAttachmentDescriptor({
  attachment,
  ...session
}: StoredInput): Promise<FileResult> {
  const { storedPath } = attachment;
  // A reference that the attachment carries goes before its path, which is consulted only without
  // one.
  const ref =
    attachment.ref ||
    recoverSessionFileRefFromStoredPath(session.workspaceRootPath, session.sessionId, storedPath);
  if (ref) return resolveSessionAttachment({ ...session, ref });
  if (!isAbsolute(storedPath)) return sessionFileFailure('invalid_ref');
  // Each call makes a new copy, so a second one for the same out.txt gives attachments/out-2.txt.
  // The reference in the result is the one to go on with.
  return importExternalSessionAttachment({
    ...session,
    absolutePath: storedPath,
    destination: 'attachments',
    name: basename(storedPath),
  });
}

async function prepareStoredAttachmentForModel(
  input: StoredInput,
): Promise<SessionFileResult<{ attachment: ModelAttachment }>> {
  const file = await resolveStoredAttachmentDescriptor(input);
  if (!file.ok) return file;
  const { type, name } = input.attachment;
  const { path, mimeType, size, ref } = file;
  // The name is the one that the attachment bears, while path, type and size describe the file as
  // it lies in the session now. After an import, `storedPath` therefore points to the copy.
  return {
    ok: true,
    attachment: {
      type,
      path,
      name,
      mimeType,
      size,
      storedPath: path,
      ref,
      ...pickDefined(input.attachment, [
        'originalPath',
        'modifiedAt',
        'markdownPath',
        'unreadable',
        'wasResized',
        'pageCount',
      ]),
    },
  };
}

/** The one way from a session file reference to the disk. Expected failures are results, not exceptions. */
export const sessionFileAttachmentService = {
  resolveSessionFilePath,
  resolveSessionAttachment,
  readSessionAttachment: readAs((bytes) => ({ content: textOf(bytes) })),
  readSessionAttachmentBinary: readAs((bytes) => ({ content: new Uint8Array(bytes) })),
  readSessionAttachmentDataUrl: readAs((bytes, mimeType) => ({
    dataUrl: `data:${mimeType};base64,${bytes.toString('base64')}`,
  })),
  importExternalSessionAttachment,
  createSessionAttachment,
  resolveStoredAttachmentDescriptor,
  prepareStoredAttachmentForModel,
};
