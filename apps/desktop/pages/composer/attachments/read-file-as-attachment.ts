import { toBase64 } from '@ostral/contract/bridge/wire-codec';
import { FILE_ATTACHMENT_LIMITS, type FileAttachment } from '@ostral/core/files/file-attachment';
import { attachmentTypeOf, identifyFile } from '@ostral/core/files/file-type';
import { platformServices } from '../../bridge-client/platform-services';
import { appToast } from '../../ui/app-toast';

/** True, after a toast, for a file above the limit of its kind. */
export function refuseIfTooLarge(name: string, size: number, mimeType = ''): boolean {
  const { MAX_FILE_SIZE, MAX_RAW_IMAGE_FILE_SIZE } = FILE_ATTACHMENT_LIMITS;
  if (size <= (attachmentTypeOf(mimeType, name) === 'image' ? MAX_RAW_IMAGE_FILE_SIZE : MAX_FILE_SIZE))
    return false;
  appToast.error('File too large', { description: `${name} is too large to attach.` });
  return true;
}

/** Nothing, after a toast, for a file that is too large. Rejects when the file cannot be read. */
export async function readFileAsAttachment(
  file: File,
  name = file.name || 'pasted-file.bin',
): Promise<FileAttachment | undefined> {
  if (refuseIfTooLarge(name, file.size, file.type)) return undefined;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const { type, mimeType } = identifyFile(name, bytes, file.type);
  const attachment = { type, path: name, name, mimeType, size: file.size, base64: toBase64(bytes) };
  if (type === 'text') return attachment;
  const thumbnailBase64 = await platformServices.fileDialogs
    .generateThumbnail(attachment.base64, mimeType)
    .catch(() => null);
  return { ...attachment, ...(thumbnailBase64 && { thumbnailBase64 }) };
}
