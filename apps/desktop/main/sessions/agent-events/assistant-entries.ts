/*
 * Wraps one content block of a reply in an assistant entry, taking the ids, the working directory
 * and the model from the session.
 */
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { emptyUsage } from '@ostral/core/transcript/empty-usage';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { AssistantEntry } from '@ostral/core/transcript/session-entry';
import {
  localClaudeSdkRuntimeBindingFromSession,
  runtimeSessionEntryId,
} from '../../session-runtime/local/runtime-binding';
import type { SessionInstance } from '../session-instance';

/** A live row in the shape of the engine's own, which replaces it when the transcript is read back. */
export function buildAssistantEntry(
  session: SessionInstance,
  block: ContentBlock,
  {
    uuid = generateMessageId(),
    parentToolUseId,
    isFinal,
  }: { uuid?: string; parentToolUseId?: string; isFinal?: boolean },
): AssistantEntry {
  // One uuid names both the entry and its message. A caller that passes its own knows the row's
  // id, otherwise each call makes a new one. The usage is a placeholder, and stop_reason stays
  // null unless isFinal is set, which makes it 'end_turn'.
  return {
    type: 'assistant',
    uuid,
    session_id: runtimeSessionEntryId(session),
    parent_tool_use_id: parentToolUseId ?? null,
    timestamp: new Date().toISOString(),
    cwd: localClaudeSdkRuntimeBindingFromSession(session).sdkCwd,
    message: {
      id: uuid,
      type: 'message',
      role: 'assistant',
      content: [block],
      model: session.model ?? '',
      stop_reason: isFinal ? 'end_turn' : null,
      stop_sequence: null,
      usage: emptyUsage(),
    },
  };
}
