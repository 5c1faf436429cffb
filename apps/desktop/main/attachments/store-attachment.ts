import { randomUUID } from 'node:crypto';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { failureMessage } from '../ipc/failure-message';
import { convertOfficeToMarkdown } from './office/convert-office';
import { prepareImageAttachmentForStorage } from './prepare-image';
import { type SessionLocation, sessionFileAttachmentService } from './session-file-attachment-service';
import { sanitizeSessionAttachmentFilename } from './session-file-names';
import { unwrapSessionFile } from './session-file-result';

type IncomingAttachment = Omit<FileAttachment, 'path'>;

interface Payload extends Pick<StoredAttachment, 'mimeType' | 'size' | 'originalSize'> {
  content: Buffer | string;
  fileName: string;
}

const FAILURE_PREFIX = 'Failed to store attachment:';
const SIZE_TOLERANCE_BYTES = 100;

/** The error for the page, with its prefix standing once. */
export function toStoreAttachmentError(cause: unknown): Error {
  const message = failureMessage(cause, 'Unknown error');
  return new Error(message.startsWith(FAILURE_PREFIX) ? message : `${FAILURE_PREFIX} ${message}`, { cause });
}

async function prepareImagePayload(
  buffer: Buffer,
  { name, mimeType, size }: IncomingAttachment,
): Promise<Payload> {
  const image = await prepareImageAttachmentForStorage({ buffer, mimeType, name });
  const payload = {
    content: image.buffer,
    fileName: image.name,
    mimeType: image.mimeType,
    size: image.buffer.length,
  };
  if (!image.reencodedFrom) return payload;
  const { width, height } = image.reencodedFrom;
  const reduction = Math.round(100 * (1 - payload.size / size));
  ipcLog.info(
    `Image resized/re-encoded: ${size} → ${payload.size} bytes (${reduction}% reduction, ${width}×${height})`,
  );
  return { ...payload, originalSize: size };
}

async function preparePayload(attachment: IncomingAttachment): Promise<Payload> {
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
    ? prepareImagePayload(bytes, attachment)
    : { content: bytes, fileName: name, mimeType, size };
}

function writeAttachmentFile(session: SessionLocation, name: string, content: Buffer | string) {
  return withSpan('disk.write.attachment', { 'disk.name': name }, () =>
    sessionFileAttachmentService.createSessionAttachment({
      ...session,
      destination: 'attachments',
      name,
      content,
    }),
  );
}

/** A document that cannot be converted stays attached, flagged so that the user can be told. */
async function addMarkdownVersion(
  session: SessionLocation,
  stored: StoredAttachment,
  fileName: string,
): Promise<StoredAttachment> {
  try {
    const markdown = await convertOfficeToMarkdown(stored.storedPath, stored.name);
    if (!markdown.trim()) throw new Error('Conversion returned empty result');
    const { path } = unwrapSessionFile(
      'store attachment markdown',
      await writeAttachmentFile(session, `${fileName}.md`, markdown),
    );
    ipcLog.info(`Converted Office file to markdown: ${path}`);
    return { ...stored, markdownPath: path };
  } catch (error) {
    ipcLog.error(
      `Office to markdown conversion failed for "${stored.name}":`,
      failureMessage(error, 'Unknown error'),
    );
    recordError(error, { 'error.type': 'office_conversion_failed' });
    return { ...stored, conversionFailed: true };
  }
}

/** Writes an attachment into the session's folder. Nothing can fail after the write, so no file is left orphaned. */
export async function storeAttachmentToDisk(
  workspaceRootPath: string,
  sessionId: string,
  attachment: IncomingAttachment,
): Promise<StoredAttachment> {
  const session = { workspaceRootPath, sessionId };
  const { type, name } = attachment;
  try {
    const { content, fileName, ...described } = await preparePayload(attachment);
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
      wasResized: described.originalSize !== undefined,
    };
    return type === 'office' ? await addMarkdownVersion(session, stored, storedName) : stored;
  } catch (error) {
    ipcLog.error('storeAttachmentToDisk error:', failureMessage(error, 'Unknown error'));
    throw toStoreAttachmentError(error);
  }
}
