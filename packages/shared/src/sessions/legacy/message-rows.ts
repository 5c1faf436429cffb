/*
 * Projects legacy messages into session entries for display. Conversation rows and system rows
 * each start from their own set of shared fields, and the projection picks a row builder by
 * message type while keeping the order of the input. It remembers which tool calls it has shown,
 * so that a call held by both an assistant message and a later tool message appears once. The
 * notice builder also serves the JSONL migration, which stores interruptions in the sidecar.
 */
import { pickDefined } from '@ostral/core/records/pick';
import type { ContentBlock, ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { emptyUsage } from '@ostral/core/transcript/empty-usage';
import type { AssistantEntry, SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import type { OstralUserPresentation } from '@ostral/core/transcript/user-presentation';
import { projectStoredAttachmentsForPresentation } from '../transcript/entry-extensions';
import type { LegacySessionMessage } from './session-jsonl';

/**
 * The parent id falls back to the originating tool use, and a row with neither gets an explicit
 * null.
 */
function messageRowFields(message: LegacySessionMessage, sessionId: string) {
  return {
    uuid: message.id,
    session_id: sessionId,
    parent_tool_use_id: message.parentToolUseId ?? message.originToolUseId ?? null,
    ...pickDefined(message, ['timestamp']),
  };
}

function systemRowFields(message: LegacySessionMessage, sessionId: string) {
  return { type: 'system', uuid: message.id, session_id: sessionId } as const;
}

function toolCallBlock(message: LegacySessionMessage): ToolUseBlock | undefined {
  // A call needs both its id and its name. Without them the message is shown without a call block.
  if (!message.toolUseId || !message.toolName) return undefined;
  return {
    type: 'tool_use',
    id: message.toolUseId,
    name: message.toolName,
    input: message.toolInput ?? {},
    ...pickDefined(message, ['toolDisplayMeta']),
  };
}

function userRow(message: LegacySessionMessage, sessionId: string): UserEntry {
  // Collects badges and attachments; the key is added to the row only if one of them is there, and
  // empty lists count as absent. The text block stays even when the text is empty.
  const ostral: OstralUserPresentation = {};
  if (message.badges?.length) ostral.badges = message.badges;
  if (message.attachments?.length)
    ostral.attachments = projectStoredAttachmentsForPresentation(message.attachments);
  return {
    type: 'user',
    ...messageRowFields(message, sessionId),
    message: { role: 'user', content: [{ type: 'text', text: message.content ?? '' }] },
    ...(ostral.badges || ostral.attachments ? { ostral } : {}),
  };
}

function assistantRow(message: LegacySessionMessage, sessionId: string): AssistantEntry {
  const call = toolCallBlock(message);
  // Text goes before the call. Empty text adds no block, so a message with neither has an empty
  // content list.
  const content: ContentBlock[] = message.content ? [{ type: 'text', text: message.content }] : [];
  if (call) content.push(call);
  // Holds only for a message that is not intermediate; an intermediate one gets null as its stop
  // reason.
  const finalStopReason = call ? 'tool_use' : 'end_turn';
  return {
    type: 'assistant',
    ...messageRowFields(message, sessionId),
    message: {
      id: message.id,
      type: 'message',
      role: 'assistant',
      model: '',
      content,
      stop_reason: message.isIntermediate === true ? null : finalStopReason,
      stop_sequence: null,
      usage: emptyUsage(),
    },
  };
}

/**
 * The tool result is tried first because tool messages without an id end up here too. A missing or
 * empty level falls back on the type: a warning stays a warning, and the rest become "info".
 */
export function legacyNoticeRow(message: LegacySessionMessage, sessionId: string): SessionEntry {
  return {
    ...systemRowFields(message, sessionId),
    subtype: 'ostral_notice',
    message: message.toolResult ?? message.content ?? '',
    level: message.infoLevel || (message.type === 'warning' ? 'warning' : 'info'),
  };
}

/**
 * The original error text goes before the content, and a fixed text covers a message with neither.
 * `errorDetails` is stored as `details`.
 */
function errorRow(message: LegacySessionMessage, sessionId: string): SessionEntry {
  return {
    ...systemRowFields(message, sessionId),
    subtype: 'ostral_error',
    message: message.errorOriginal ?? message.content ?? 'Legacy transcript error',
    ...pickDefined(message, ['errorCode', 'errorTitle']),
    ...(message.errorDetails === undefined ? {} : { details: message.errorDetails }),
  };
}

function toolOutcomeRows(message: LegacySessionMessage, sessionId: string): SessionEntry[] {
  // Without an id, no result block can refer to a call, so the text is shown as a notice, or
  // nothing if there is no text.
  if (!message.toolUseId)
    return message.content || message.toolResult ? [legacyNoticeRow(message, sessionId)] : [];
  const text = message.toolResult ?? message.content ?? '';
  // A call that is still running and has no text has no outcome yet. With any other status, even
  // an empty result gets a row, so that the call has its answer.
  if (!text && message.toolStatus === 'executing') return [];
  // An explicit `isError` wins over the status, even when it is false.
  const result: ToolResultBlock = {
    type: 'tool_result',
    tool_use_id: message.toolUseId,
    content: [{ type: 'text', text }],
    is_error: message.isError ?? message.toolStatus === 'error',
  };
  return [
    { type: 'user', ...messageRowFields(message, sessionId), message: { role: 'user', content: [result] } },
  ];
}

export function projectLegacyMessagesForDisplay(
  messages: readonly LegacySessionMessage[],
  sessionId: string,
): SessionEntry[] {
  const shownCalls = new Set<string>();
  /** Notes the message's tool call as shown, and tells whether it was new. */
  const showCall = (message: LegacySessionMessage): boolean => {
    const call = toolCallBlock(message);
    if (!call || shownCalls.has(call.id)) return false;
    shownCalls.add(call.id);
    return true;
  };

  return messages.flatMap((message): SessionEntry[] => {
    switch (message.type) {
      case 'user':
        return [userRow(message, sessionId)];
      case 'assistant':
        // Only notes the call, since the assistant row holds the block itself. A later tool
        // message with the same id then adds just its outcome.
        showCall(message);
        return [assistantRow(message, sessionId)];
      case 'tool': {
        const outcome = toolOutcomeRows(message, sessionId);
        if (!showCall(message)) return outcome;
        // The outcome row keeps the message's id, so the call gets one of its own: "m1" gives
        // "m1:tool_use" and then "m1". The content is emptied because it may be the result text,
        // which belongs to the outcome, and clearing `isIntermediate` makes the stop reason
        // "tool_use".
        const callAlone = { ...message, id: `${message.id}:tool_use`, content: '', isIntermediate: false };
        return [assistantRow(callAlone, sessionId), ...outcome];
      }
      case 'error':
        return [errorRow(message, sessionId)];
      case 'info':
      case 'warning':
      case 'system':
      case 'status':
        return [legacyNoticeRow(message, sessionId)];
      case 'plan':
        return [
          {
            ...systemRowFields(message, sessionId),
            subtype: 'ostral_plan_resolution',
            plan_text: message.content ?? '',
          },
        ];
      // A message with an unknown or missing type is left out.
      default:
        return [];
    }
  });
}
