import { basename, join } from 'node:path';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { writeOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';

/** Has the user sent the files in the session "s1". */
export function recordAttachments(workspaceRootPath: string, ...attachments: StoredAttachment[]): void {
  writeOstralSidecar(workspaceRootPath, 's1', {
    sidecarVersion: 1,
    sessionId: 's1',
    createdAt: 1,
    lastUsedAt: 1,
    entryExtensionsByUuid: { u: { ostralUserPresentation: { attachments } } },
  });
}

/** Has the user sent a picture in the session "s1", which keeps this copy of it. */
export function attachPicture(workspaceRootPath: string, originalPath: string, copy: string | Buffer) {
  const name = basename(originalPath);
  const ref = `attachments/${name}`;
  const folder = getSessionPath(workspaceRootPath, 's1');
  writeFiles(folder, { [ref]: copy });
  const file = { ref, storedPath: join(folder, ref), originalPath, size: copy.length };
  recordAttachments(workspaceRootPath, { ...file, id: name, type: 'image', name, mimeType: 'image/*' });
  return file;
}
