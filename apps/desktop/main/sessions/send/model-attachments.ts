/*
 * Turns the stored attachments of a message into what the model can be given, one after the other
 * and in their order.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { sessionFileAttachmentService } from '../../attachments/session-file-attachment-service';
import type { SessionInstance } from '../session-instance';
import type { OutgoingMessage } from './outgoing-message';

/** Reads the stored attachments for the model, and names those that could not be read. */
export async function prepareModelAttachmentsForSend(
  session: SessionInstance,
  { attachments, storedAttachments }: OutgoingMessage,
): Promise<{ attachments?: FileAttachment[]; unreadableNames: string[] }> {
  // Without stored files, those that came ready with the message go through as they are.
  if (!storedAttachments?.length) return { attachments, unreadableNames: [] };
  const prepared: FileAttachment[] = [];
  const unreadableNames: string[] = [];
  for (const stored of storedAttachments) {
    // A rejection counts like a result that is not ok, so one bad file costs only itself.
    const result = await sessionFileAttachmentService
      .prepareStoredAttachmentForModel({
        workspaceRootPath: session.workspace.rootPath,
        sessionId: session.id,
        attachment: stored,
      })
      .catch(() => undefined);
    if (result?.ok) prepared.push(result.attachment);
    else unreadableNames.push(stored.name);
  }
  // When none could be read, the list is undefined, not empty, and the names tell why.
  return { attachments: prepared.length > 0 ? prepared : undefined, unreadableNames };
}
