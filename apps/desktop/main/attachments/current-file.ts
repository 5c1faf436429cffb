import { stat } from 'node:fs/promises';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { readFileAttachment } from '@ostral/shared/attachments/read-file-attachment';
import { wasPicked } from '../files/picked-files';
import { validateFilePath } from '../platform/validate-file-path';
import type { RunningBuild } from '../runtime/runtime-paths';
import type { SessionLocation } from './session-file-attachment-service';
import { storeAttachmentToDisk } from './store-attachment';

/**
 * A file goes as it is when its message does: the user may have corrected it since they attached it. Null when it is gone,
 * or when a page may not read it and nobody has chosen it since the start.
 */
export async function readCurrentFile(path = ''): Promise<FileAttachment | null> {
  const readable = wasPicked(path) ? path : await validateFilePath(path).catch(() => undefined);
  return readable ? readFileAttachment(readable) : null;
}

const changedAt = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );

/** The same for a message that has waited since its files were stored, as one in the queue. */
export async function refreshAttachment(
  app: RunningBuild,
  { workspaceRootPath, sessionId }: SessionLocation,
  stored: StoredAttachment,
): Promise<StoredAttachment> {
  const { originalPath, modifiedAt } = stored;
  if (!originalPath || (await changedAt(originalPath)) === modifiedAt) return stored;
  try {
    const current = await readCurrentFile(originalPath);
    return current ? await storeAttachmentToDisk(app, workspaceRootPath, sessionId, current) : stored;
  } catch {
    // It has become empty or too large, and was neither when the user sent it.
    return stored;
  }
}
