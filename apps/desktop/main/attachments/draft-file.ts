import { isAbsolute } from 'node:path';
import {
  deleteUnusedDraftFiles,
  getAllDraftFiles,
  type KeptFile,
  readDraftFile,
  writeDraftFile,
} from '@ostral/shared/config/draft-files';
import { z } from 'zod';
import { registerPickedFile, wasPicked } from '../files/picked-files';

const text = z.string();

export const attachmentSchema = z.object({
  type: z.enum(['image', 'pdf', 'office', 'text']),
  name: text,
  path: text.optional(),
  mimeType: text,
  size: z.number().nonnegative(),
  base64: text.optional(),
  text: text.optional(),
  thumbnailBase64: text.optional(),
  keptAs: z.uuid().optional(),
});

type GivenAttachment = z.infer<typeof attachmentSchema>;

/** Writes down a file that is on an unsent message, unless that has been done. */
export async function keepDraftFile({
  base64,
  text = '',
  path = '',
  ...file
}: GivenAttachment): Promise<KeptFile> {
  const content = base64 === undefined ? text : Buffer.from(base64, 'base64');
  const keptAs = file.keptAs ?? (await writeDraftFile(content));
  // At the next start, a path is taken for one that the user has chosen.
  return { ...file, path: wasPicked(path) ? path : file.name, keptAs };
}

/** A page has no content of the files that were on its messages when the application ended. */
export async function withKeptContent(attachment: GivenAttachment): Promise<GivenAttachment> {
  const { base64, text, keptAs } = attachment;
  if (!keptAs || base64 || text) return attachment;
  return { ...attachment, base64: (await readDraftFile(keptAs)).toString('base64') };
}

/** At the start. The files that the user chose can be read again, so that their messages go with them as they are then. */
export async function restoreDraftFiles(): Promise<void> {
  for (const { path } of Object.values(getAllDraftFiles()).flat())
    if (isAbsolute(path)) registerPickedFile(path);
  await deleteUnusedDraftFiles();
}
