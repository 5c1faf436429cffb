import { AttachmentId } from '@ostral/ids/kinds';
import { z } from 'zod';
import type { CardParams } from '../action-card';

const MIB = 1024 * 1024;
const MIME_TYPE = /^[a-z0-9][\w!#$&^.+-]*\/[a-z0-9][\w!#$&^.+-]*$/i;

export interface AttachmentLimits {
  maxCount: number;
  maxTotalBytes: number;
  maxPerFileBytes: number;
  allowedMimeTypes: 'any' | readonly string[];
}

export const EMAIL_ATTACHMENT_LIMITS: AttachmentLimits = {
  maxCount: 5,
  maxTotalBytes: 2.5 * MIB,
  maxPerFileBytes: 2.5 * MIB,
  allowedMimeTypes: 'any',
};

export const MESSAGING_ATTACHMENT_LIMITS: AttachmentLimits = {
  maxCount: 5,
  maxTotalBytes: 10 * MIB,
  maxPerFileBytes: 10 * MIB,
  allowedMimeTypes: 'any',
};

/** For the agent, in the description of a text that files can go with. */
export function describeAttaching({ maxCount, maxTotalBytes }: AttachmentLimits): string {
  return `You cannot attach files here — the user adds attachments via the card’s attach UI. If the user asks you to attach something, draft the message, then tell them to attach the files using the paperclip on the card. It takes up to ${maxCount} files, of ${maxTotalBytes / MIB} MB together: where theirs are more or larger, as photos often are, first make copies that fit, and hand those over.`;
}

/** The request for an upload slot. */
export const attachmentUploadInput = z.object({
  filename: z
    .string()
    .min(1)
    .max(255)
    .regex(/^\P{Cc}*$/u, 'filename must not contain control characters'),
  mimeType: z.string().min(1).max(255).regex(MIME_TYPE, 'mimeType must be a bare type/subtype'),
  sizeBytes: z.int().positive(),
});

/** A file as a card's params hold it. Its bytes stay on the backend. */
export const attachmentRef = z.object({ id: AttachmentId.schema, ...attachmentUploadInput.shape });

export type AttachmentUploadInput = z.infer<typeof attachmentUploadInput>;
export type AttachmentRef = z.infer<typeof attachmentRef>;

export function attachmentsOf({ attachments }: CardParams): AttachmentRef[] {
  return attachmentRef.array().safeParse(attachments).data ?? [];
}

export function attachmentsSchemaFor({ maxCount, maxTotalBytes, maxPerFileBytes }: AttachmentLimits) {
  return z
    .array(
      attachmentRef.refine(
        ({ sizeBytes }) => sizeBytes <= maxPerFileBytes,
        'attachment exceeds per-file size limit',
      ),
    )
    .max(maxCount)
    .refine(
      (refs) => refs.reduce((total, { sizeBytes }) => total + sizeBytes, 0) <= maxTotalBytes,
      'attachments exceed total size limit',
    );
}

export const emailAttachmentsSchema = attachmentsSchemaFor(EMAIL_ATTACHMENT_LIMITS);

/** For the agent: only a mail is written in Markdown. */
export const AS_IT_STANDS = 'It leaves as it stands, so write plain text without Markdown.';

/** What a message says, and the files that the user attaches to it. */
export const messageWithFiles = {
  message: z
    .string()
    .default('')
    .describe(`${AS_IT_STANDS} ${describeAttaching(MESSAGING_ATTACHMENT_LIMITS)}`),
  attachments: attachmentsSchemaFor(MESSAGING_ATTACHMENT_LIMITS).optional(),
};

/** The file name in the form that a header can carry. */
export function attachmentMetaFilename(filename: string): string {
  return encodeURIComponent(filename);
}
