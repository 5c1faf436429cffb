import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { PendingInput, SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';

/** The arguments of one send. */
export interface SendResult {
  /** Why the message will get no turn. Absent when it was handed to the agent or queued. */
  blockedReason?: string;
  /** The send failed before the message became a row, so nothing but the caller has it. */
  isUnsent?: boolean;
}

export interface OutgoingMessage {
  message: string;
  /** Already prepared for the model; used only when there are no stored ones. */
  attachments?: FileAttachment[];
  storedAttachments?: StoredAttachment[];
  options: SendMessageOptions;
  /** The row of an earlier attempt, whose place it takes. */
  replaces?: string;
  /** When the user wrote it, where it has waited since. */
  writtenAt?: number | string;
  /** The folder that they had chosen for the chat by then. */
  writtenIn?: string;
  /** Its place in the queue, which it keeps until it has become a row. */
  queued?: PendingInput;
}
