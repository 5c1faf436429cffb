import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';

/** The arguments of one send. */
export interface OutgoingMessage {
  message: string;
  /** Already prepared for the model; used only when there are no stored ones. */
  attachments?: FileAttachment[];
  storedAttachments?: StoredAttachment[];
  options: SendMessageOptions;
}
