/*
 * Moves the content of attachments between messages and draft files on disk. An attachment that
 * has been kept carries an id in place of its content, and the content is read back by that id
 * when it is needed. An attachment already stored with a session can also be copied into a draft
 * file, with a fresh thumbnail.
 */
import { readFile } from 'node:fs/promises';
import { parse } from 'node:path';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { ThumbnailsFacet } from '@ostral/host/facets/shell';
import { type KeptFile, readDraftFile, writeDraftFile } from '@ostral/shared/config/draft-files';
import { z } from 'zod';
import { thumbnailOfFile } from '../files/attachment-thumbnails';
import { type SessionLocation, sessionFileAttachmentService } from './session-file-attachment-service';
import { unwrapSessionFile } from './session-file-result';

const text = z.string();

export const attachmentSchema = z.object({
  type: z.enum(['image', 'pdf', 'office', 'text']),
  name: text,
  path: text.optional(),
  mimeType: text,
  size: z.number().nonnegative(),
  modifiedAt: z.number().optional(),
  base64: text.optional(),
  text: text.optional(),
  thumbnailBase64: text.optional(),
  keptAs: z.uuid().optional(),
});

type GivenAttachment = z.infer<typeof attachmentSchema>;

/** Writes down a file's content, which then need not cross to a page or come from it again. */
export async function keepContent<File extends Pick<FileAttachment, 'base64' | 'text'>>({
  base64,
  text = '',
  ...file
}: File) {
  // Base64 wins over text, even when it is an empty string. With neither, an empty file is
  // written.
  const content = base64 === undefined ? text : Buffer.from(base64, 'base64');
  return { ...file, keptAs: await writeDraftFile(content) };
}

export async function withKeptContent(attachment: GivenAttachment): Promise<GivenAttachment> {
  const { keptAs } = attachment;
  // The file's content replaces any base64 that came along, and text files come back as base64
  // too.
  return keptAs ? { ...attachment, base64: (await readDraftFile(keptAs)).toString('base64') } : attachment;
}

/** For a message that goes back into its chat's draft. */
export async function toDraftFile(
  thumbnails: ThumbnailsFacet,
  session: SessionLocation,
  attachment: StoredAttachment,
): Promise<KeptFile> {
  const { type, mimeType, size, modifiedAt } = attachment;
  const found = await sessionFileAttachmentService.resolveStoredAttachmentDescriptor({
    ...session,
    attachment,
  });
  const { path } = unwrapSessionFile('read an attachment', found);
  // A picture may have been encoded anew, and is taken for what its name ends with.
  const name = type === 'image' ? parse(attachment.name).name + parse(path).ext : attachment.name;
  // A thumbnail is an extra: if making one fails, the file still goes back into the draft without
  // it.
  const thumbnailBase64 = await thumbnailOfFile(thumbnails, path).catch(() => null);
  // The draft gets its own copy, read into memory as a whole.
  const keptAs = await writeDraftFile(await readFile(path));
  const file = { type, name, mimeType, size, modifiedAt, path: attachment.originalPath ?? name, keptAs };
  return thumbnailBase64 ? { ...file, thumbnailBase64 } : file;
}
