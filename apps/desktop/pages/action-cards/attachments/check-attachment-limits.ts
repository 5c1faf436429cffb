/*
 * Decides whether one more file fits a card's limits, and words byte sizes for the refusals and
 * the chips. The first check that fails gives the reason, so a file that breaks several limits is
 * refused for one.
 */
import type {
  AttachmentLimits,
  AttachmentRef,
  AttachmentUploadInput,
} from '@ostral/action-cards-core/params/attachments';

const KIB = 1024;

export function formatAttachmentSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < KIB * KIB) return `${Math.round(bytes / KIB)} KB`;
  // `Number` drops a trailing zero: 5242880 bytes give "5 MB", 1572864 give "1.5 MB".
  return `${Number((bytes / KIB / KIB).toFixed(1))} MB`;
}

/** Why the file cannot be attached, without its name: that can be the same for many. Null when it can. */
export function checkAttachmentLimits(
  shown: readonly AttachmentRef[],
  { sizeBytes, mimeType }: Pick<AttachmentUploadInput, 'sizeBytes' | 'mimeType'>,
  { maxCount, maxPerFileBytes, maxTotalBytes, allowedMimeTypes }: AttachmentLimits,
  uploadingCount = 0,
): string | null {
  // Uploads under way take up places: three shown and two uploading fill a maximum of 5.
  if (shown.length + uploadingCount >= maxCount) return `You can attach up to ${maxCount} files.`;
  if (sizeBytes > maxPerFileBytes) return `Too large (max ${formatAttachmentSize(maxPerFileBytes)}).`;
  // The sum starts from the new file's size; landing exactly on the maximum passes.
  if (shown.reduce((total, ref) => total + ref.sizeBytes, sizeBytes) > maxTotalBytes)
    return `Attachments exceed the total size limit (max ${formatAttachmentSize(maxTotalBytes)}).`;
  if (allowedMimeTypes !== 'any' && !allowedMimeTypes.includes(mimeType)) return 'Not an allowed file type.';
  return null;
}
