import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { TurnTelemetryRecord } from '../telemetry/turn-telemetry';
import type { TurnMessage } from './turn-message';

export interface SessionTurnRequest extends TurnMessage {
  /** The uuid of the user's message. */
  turnId: string;
  contextMessageUuid?: string;
  /** As the caller gave it. */
  message: string;
  attachments?: FileAttachment[];
  storedAttachments?: StoredAttachment[];
  /** The row of an earlier attempt, whose place the message takes. */
  replaces?: string;
  /** When the user wrote it, where it has waited since. */
  writtenAt?: number | string;
  /** The folder that they had chosen for the chat by then. */
  writtenIn?: string;
  options: SendMessageOptions;
  /** The workflows that the user has picked for the message, and that the chat does not have. */
  lostWorkflows?: string[];
  isHeartbeatSweep: boolean;
  isUnattended: boolean;
  /** False for a wake turn, which only tells the agent of events, and has no telemetry record either. */
  hasUserRow: boolean;
  /** The newest row when the agent was woken. */
  wokenAfter?: string;
  telemetry?: TurnTelemetryRecord;
  /** Set when the turn is declined before the agent has its message. */
  blockedReason?: string;
}

/** The uuid of the row that the turn's own come after. */
export function turnStartOf({ wokenAfter, turnId }: SessionTurnRequest): string {
  return wokenAfter ?? turnId;
}
