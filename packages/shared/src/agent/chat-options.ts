import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { SendPriority } from '@ostral/core/sessions/pending-input';
import type { McpServerMap } from './launch/mcp-servers';
import type { TurnPolicyContext } from './turn-policy/classification-input';

export interface SessionTools {
  /** The product's in-process tool servers. A live engine keeps the instances that it already has under these keys. */
  sessionMcpServers?: McpServerMap;
  /** Stands for the tools those servers offer. When it changes, a live engine swaps its instances for the new ones. */
  sessionToolsFingerprint?: string;
}

/** A message that was stopped, or failed, before the engine heard of it. */
export interface MissedMessage {
  uuid: string;
  text: string;
  attachments: FileAttachment[];
  contextBlocks?: OstralContextBlock[];
}

/** The options of a send that belong to the turn, as opposed to its tools. */
export interface TurnOptions {
  /** They go ahead of the text, and get no answer of their own. */
  missedMessages?: MissedMessage[];
  modelContextBlocks?: OstralContextBlock[];
  /** The id of the turn. */
  userMessageUuid?: string;
  contextMessageUuid?: string;
  /** What must have ended before the turn calls the model. It must not fail. */
  mayCallModel?: Promise<unknown>;
  priority?: SendPriority;
  /** The text is the user's own, in which "@path" includes a file. Any other may quote strangers. */
  isFromUser?: boolean;
  /** Nobody can be asked, so a call that would need approval is refused. */
  isUnattended?: boolean;
  turnPolicyContext?: TurnPolicyContext;
}

/** The options of one send. */
export interface ChatOptions extends TurnOptions, SessionTools {
  /** How long the turn may stay silent; absent means for ever. */
  idleTimeoutMs?: number;
}
