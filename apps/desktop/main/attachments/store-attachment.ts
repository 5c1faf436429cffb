import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { getFileExtension } from '@ostral/core/files/file-extensions';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { ipcLog } from '@ostral/shared/logging/logger';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { failureMessage } from '../ipc/failure-message';
import type { RunningBuild } from '../runtime/runtime-paths';
import { prepareImageAttachmentForStorage } from './prepare-image';
import { type SessionLocation, sessionFileAttachmentService } from './session-file-attachment-service';
import { sanitizeSessionAttachmentFilename } from './session-file-names';
import { unwrapSessionFile } from './session-file-result';
import { AttachmentTooComplexError, runInAttachmentWorker } from './worker/attachment-worker';

type IncomingAttachment = Omit<FileAttachment, 'path'> & { path?: string };

interface Payload extends Pick<StoredAttachment, 'mimeType' | 'size' | 'originalSize' | 'pageCount'> {
  content: Buffer | string;
  fileName: string;
}

const FAILURE_PREFIX = 'Failed to store attachment:';
/** Formats of office programs that there is no reader for. Outlook saves mails as .msg. */
const UNCONVERTED_DOCUMENTS = new Set(['odt', 'odp', 'pages', 'numbers', 'key', 'msg']);
const SIZE_TOLERANCE_BYTES = 100;

/** The error for the page, with its prefix standing once. */
export function toStoreAttachmentError(cause: unknown): Error {
  const message = failureMessage(cause, 'Unknown error');
  return new Error(message.startsWith(FAILURE_PREFIX) ? message : `${FAILURE_PREFIX} ${message}`, { cause });
}

const prepareImage = (app: RunningBuild, buffer: Buffer, name: string, mimeType = '') =>
  prepareImageAttachmentForStorage({ buffer, mimeType, name }, (bytes) =>
    runInAttachmentWorker(app, 'heicToJpeg', { bytes, name }),
  );

async function prepareImagePayload(
  app: RunningBuild,
  buffer: Buffer,
  { name, mimeType, size }: IncomingAttachment,
): Promise<Payload> {
  const image = await prepareImage(app, buffer, name, mimeType);
  const payload = {
    content: image.buffer,
    fileName: image.name,
    mimeType: image.mimeType,
    size: image.buffer.length,
  };
  if (!image.reencodedFrom) return payload;
  const { width, height, pageCount } = image.reencodedFrom;
  const reduction = Math.round(100 * (1 - payload.size / size));
  ipcLog.info(
    `Image resized/re-encoded: ${size} → ${payload.size} bytes (${reduction}% reduction, ${width}×${height})`,
  );
  return { ...payload, originalSize: size, ...(pageCount > 1 && { pageCount }) };
}

async function preparePayload(app: RunningBuild, attachment: IncomingAttachment): Promise<Payload> {
  const { type, name, mimeType, size, base64, text } = attachment;
  if (size === 0) throw new Error('Cannot attach empty file');
  if (!base64) {
    if (!text) throw new Error('Attachment has no content (neither base64 nor text)');
    return { content: text, fileName: name, mimeType, size };
  }
  const bytes = Buffer.from(base64, 'base64');
  if (Math.abs(bytes.length - size) > SIZE_TOLERANCE_BYTES) {
    throw new Error(`Attachment corrupted: size mismatch (expected ${size}, got ${bytes.length})`);
  }
  return type === 'image'
    ? prepareImagePayload(app, bytes, attachment)
    : { content: bytes, fileName: name, mimeType, size };
}

function writeAttachmentFile(session: SessionLocation, name: string, content: Uint8Array | string) {
  return withSpan('disk.write.attachment', { 'disk.name': name }, () =>
    sessionFileAttachmentService.createSessionAttachment({
      ...session,
      destination: 'attachments',
      name,
      content,
    }),
  );
}

/** Whether the agent's own tools read the file as it is, as far as that shows at a glance. */
function isReadable(type: StoredAttachment['type'], bytes: Buffer): boolean {
  // A null byte is valid UTF-8, but stands in UTF-16 and in binary files.
  return type === 'text' && isUtf8(bytes) && !bytes.includes(0);
}

/** What the agent reads in place of a file that its own tools cannot read, or why there is none. */
export async function storeReadableVersion(
  app: RunningBuild,
  { type, name }: Pick<StoredAttachment, 'type' | 'name'>,
  bytes: Buffer,
  store: (content: Uint8Array, ending: string) => Promise<string>,
): Promise<Pick<StoredAttachment, 'markdownPath' | 'unreadable'>> {
  if (isReadable(type, bytes)) return {};
  try {
    if (type === 'image')
      return { markdownPath: await store((await prepareImage(app, bytes, name)).buffer, '.jpg') };
    const version = await runInAttachmentWorker(app, 'makeReadableVersion', { bytes, name });
    if (!version || 'unreadable' in version) return version ?? {};
    return { markdownPath: await store(version.content, version.ending) };
  } catch (error) {
    // Its pages the agent reads itself.
    if (type === 'pdf') return {};
    ipcLog.error(`No readable version was made of "${name}":`, failureMessage(error, 'Unknown error'));
    recordError(error, { 'error.type': 'office_conversion_failed' });
    return { unreadable: error instanceof AttachmentTooComplexError ? 'too_large' : 'failed' };
  }
}

/** Writes an attachment into the session's folder, with a version that the agent can read where it needs one. */
export async function storeAttachmentToDisk(
  app: RunningBuild,
  workspaceRootPath: string,
  sessionId: string,
  attachment: IncomingAttachment,
): Promise<StoredAttachment> {
  const session = { workspaceRootPath, sessionId };
  const { type, name, path: originalPath = '', modifiedAt } = attachment;
  try {
    const { content, fileName, ...described } = await preparePayload(app, attachment);
    const id = randomUUID();
    const storedName = `${id}_${sanitizeSessionAttachmentFilename(fileName)}`;
    const { path, ref } = unwrapSessionFile(
      'store attachment',
      await writeAttachmentFile(session, storedName, content),
    );
    const stored = {
      id,
      type,
      name,
      ...described,
      storedPath: path,
      ref,
      ...(isAbsolute(originalPath) && { originalPath, modifiedAt }),
      wasResized: described.originalSize !== undefined,
    };
    // A picture is by now one that the agent sees.
    if (typeof content === 'string' || type === 'image') return stored;
    const version = await storeReadableVersion(app, attachment, content, async (text, ending) => {
      const written = await writeAttachmentFile(session, storedName + ending, text);
      return unwrapSessionFile('store the readable version', written).path;
    });
    // An archive or a song is sent as what it is, so there is nothing to warn the user of.
    const isDocument = type !== 'text' || UNCONVERTED_DOCUMENTS.has(getFileExtension(name));
    const flags = version.unreadable && isDocument && { conversionFailed: true };
    return { ...stored, ...version, ...flags };
  } catch (error) {
    ipcLog.error('storeAttachmentToDisk error:', failureMessage(error, 'Unknown error'));
    throw toStoreAttachmentError(error);
  }
}

/** Deletes what was written for an attachment that the user has taken back. The agent would find it in its folder. */
export async function deleteStoredAttachment(
  { workspaceRootPath, sessionId }: SessionLocation,
  { id }: StoredAttachment,
): Promise<void> {
  const folder = join(getSessionPath(workspaceRootPath, sessionId), 'attachments');
  const written = (await readdir(folder)).filter((name) => name.startsWith(`${id}_`));
  await Promise.all(written.map((name) => rm(join(folder, name), { force: true })));
}
