import { toBase64 } from '@ostral/contract/bridge/wire-codec';
import { FILE_ATTACHMENT_LIMITS, type FileAttachment } from '@ostral/core/files/file-attachment';
import { attachmentTypeOf, identifyFile } from '@ostral/core/files/file-type';
import { platformServices } from '../../bridge-client/platform-services';
import { rpc } from '../../bridge-client/requests';

/** Whether the file is above the limit of its kind. */
export function isTooLarge(name: string, size: number, mimeType = ''): boolean {
  const { MAX_FILE_SIZE, MAX_RAW_IMAGE_FILE_SIZE } = FILE_ATTACHMENT_LIMITS;
  return size > (attachmentTypeOf(mimeType, name) === 'image' ? MAX_RAW_IMAGE_FILE_SIZE : MAX_FILE_SIZE);
}

/**
 * Hands the content to the main process, to which it crosses this once: photos of many megabytes stop the window each time.
 * A full disk must not keep the user from attaching a file, whose content then stays here.
 */
export async function keepContent(file: FileAttachment): Promise<FileAttachment> {
  const { base64: _, text: __, ...described } = file;
  const keptAs = await rpc('session.keepDraftFile', { file }).catch(() => undefined);
  return keptAs ? { ...described, keptAs } : file;
}

/** Nothing for a file that is too large. Rejects when the file cannot be read. */
export async function readFileAsAttachment(
  file: File,
  name = file.name || 'pasted-file.bin',
): Promise<FileAttachment | undefined> {
  if (isTooLarge(name, file.size, file.type)) return undefined;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const { type, mimeType } = identifyFile(name, bytes, file.type);
  const attachment = await keepContent({
    type,
    path: name,
    name,
    mimeType,
    size: file.size,
    base64: toBase64(bytes),
  });
  if (type === 'text' || !attachment.keptAs) return attachment;
  const thumbnailBase64 = await platformServices.fileDialogs
    .generateThumbnail(attachment.keptAs, mimeType)
    .catch(() => null);
  return { ...attachment, ...(thumbnailBase64 && { thumbnailBase64 }) };
}
