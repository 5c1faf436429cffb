import type { FileAttachment } from '@ostral/core/files/file-attachment';
import {
  type AttachmentContextDescriptor,
  hasAttachmentFileRoute,
} from '@ostral/core/sessions/attachment-context';

/** An attachment as the model gets it: by its place on disk or, failing that, by its bytes. */
export type DispatchAttachment = Pick<FileAttachment, 'type' | 'mimeType' | 'base64'> &
  AttachmentContextDescriptor;

/** Summed over a turn. It bounds the size of one message to the engine. */
export const MAX_INLINE_ATTACHMENT_BASE64_CHARS = 10 * 1024 * 1024;

/** A picture or PDF that the agent cannot read from disk. */
export function isUnroutedMedia(attachment: DispatchAttachment): boolean {
  return (attachment.type === 'image' || attachment.type === 'pdf') && !hasAttachmentFileRoute(attachment);
}

export function needsInlineCompatibilityFallback(
  attachment: DispatchAttachment,
): attachment is DispatchAttachment & { base64: string } {
  return isUnroutedMedia(attachment) && Boolean(attachment.base64);
}

export function totalInlineAttachmentBase64Chars(attachments: readonly DispatchAttachment[] = []): number {
  return attachments
    .filter(needsInlineCompatibilityFallback)
    .reduce((total, { base64 }) => total + base64.length, 0);
}

/** All or nothing for a turn. */
export function shouldInlineAttachments(
  attachments?: readonly DispatchAttachment[],
  limit = MAX_INLINE_ATTACHMENT_BASE64_CHARS,
): boolean {
  return totalInlineAttachmentBase64Chars(attachments) <= limit;
}
