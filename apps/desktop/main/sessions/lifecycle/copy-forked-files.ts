/*
 * Duplicates the attachments and presented results of a transcript from one session folder into
 * another, and returns rows whose attachments point to the copies. The paths are gathered first
 * and copied one after another, and a map of the copies that succeeded drives the rewriting at the
 * end. The rows passed in are not changed.
 */
import { constants } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { AttachmentPresentation } from '@ostral/core/transcript/user-presentation';
import { sessionLog } from '@ostral/shared/logging/logger';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { buildSessionFileRefOverrides } from '@ostral/shared/sessions/transcript/file-ref-overrides';

const attachmentsOf = (entry: SessionEntry): AttachmentPresentation[] =>
  (entry.type === 'user' && entry.ostral?.attachments) || [];

/** Copies the files that a fork's rows show into its own folder, because the original can be deleted. */
export async function copyForkedFiles(
  entries: readonly SessionEntry[],
  originalFolder: string,
  forkFolder: string,
): Promise<SessionEntry[]> {
  const copies = new Map<string, string>();
  const attached = entries
    .flatMap(attachmentsOf)
    .flatMap(({ storedPath, markdownPath = '' }) => [storedPath, markdownPath]);
  // These refs are relative to the session's folder, so a copy at the same relative place needs no
  // new ref.
  const presented = Object.values(buildSessionFileRefOverrides(entries) ?? {}).map(({ ref }) =>
    join(originalFolder, ref),
  );
  for (const path of new Set([...attached, ...presented])) {
    // A file elsewhere does not go with the original's folder, so its row can keep the path.
    if (!pathStartsWith(path, originalFolder)) continue;
    const copy = join(forkFolder, relative(originalFolder, path));
    try {
      await mkdir(dirname(copy), { recursive: true });
      // Shares the blocks where the file system can clone, and makes a plain copy elsewhere.
      await copyFile(path, copy, constants.COPYFILE_FICLONE);
      copies.set(path, copy);
    } catch (error) {
      sessionLog.warn(`Could not copy ${path} into a fork:`, error);
    }
  }

  // A path without a copy, because it lies outside or copying failed, stays as it was.
  const withOwnFiles = (attachment: AttachmentPresentation): AttachmentPresentation => ({
    ...attachment,
    storedPath: copies.get(attachment.storedPath) ?? attachment.storedPath,
    ...(attachment.markdownPath && {
      markdownPath: copies.get(attachment.markdownPath) ?? attachment.markdownPath,
    }),
  });
  return entries.map((entry) =>
    entry.type === 'user' && entry.ostral?.attachments
      ? { ...entry, ostral: { ...entry.ostral, attachments: attachmentsOf(entry).map(withOwnFiles) } }
      : entry,
  );
}
