import type { SDKAssistantMessage, SDKMessage } from '@anthropic-ai/claude-agent-sdk';

/** An error reply carries more than the SDK's types say, under names that vary with the engine's version. */
export type AssistantMessage = SDKAssistantMessage & {
  isReplay?: boolean;
  errorDetails?: unknown;
  apiErrorStatus?: number;
  api_error_status?: number;
  api_error?: string;
  api_error_params?: { media?: string };
  /** Present when the engine itself answers a command, such as "/compact". */
  local_command_source?: string;
};

export interface AttachmentMessage {
  type: 'attachment';
  attachment?: Record<string, unknown>;
  uuid?: unknown;
  timestamp?: unknown;
}

/** The progress of one queued user message. */
interface CommandLifecycleMessage {
  type: 'command_lifecycle';
  command_uuid: string;
  state: string;
}

/** Everything the engine streams, with what the SDK's published types leave out. */
export type EngineMessage =
  Exclude<SDKMessage, SDKAssistantMessage> | AssistantMessage | AttachmentMessage | CommandLifecycleMessage;

export type EngineMessageOf<Type extends EngineMessage['type']> = Extract<EngineMessage, { type: Type }>;
