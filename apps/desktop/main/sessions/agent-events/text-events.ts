import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { appendEntry } from '../turn/transcript-rows';
import { clearStreamingText } from '../turn/turn-start';
import { buildAssistantEntry } from './assistant-entries';

function textKey(text: string, parentToolUseId: string | undefined): string {
  return JSON.stringify([parentToolUseId ?? null, text]);
}

/** The row takes the id that the deltas carried, by which a window knows to drop its preview. */
function appendText(
  context: SessionContext,
  session: SessionInstance,
  text: string,
  row: { parentToolUseId?: string; isFinal?: boolean },
): void {
  const entry = buildAssistantEntry(
    session,
    { type: 'text', text, citations: null },
    { uuid: session.streamingTargetUuid, ...row },
  );
  clearStreamingText(session);
  appendEntry(context, session, entry);
  context.persistSession(session);
}

export function processTextDelta(
  { events }: SessionContext,
  session: SessionInstance,
  { text, parentToolUseId }: AgentEventOf<'text_delta'>,
): void {
  if (session.overtakenReply) return;
  session.streamingTargetUuid ??= generateMessageId();
  session.streamingText += text;
  if (parentToolUseId) session.streamingParentToolUseId = parentToolUseId;
  events.sendEvent(
    {
      type: 'text_delta',
      sessionId: session.id,
      targetUuid: session.streamingTargetUuid,
      delta: text,
      ...(parentToolUseId && { parentToolUseId }),
    },
    session.workspace.id,
  );
}

/** True when the text is the whole of the overtaken reply, whose row it then completes in place. */
function completeOvertakenReply({ events }: SessionContext, session: SessionInstance, text: string): boolean {
  const reply = session.overtakenReply;
  session.overtakenReply = undefined;
  if (!reply || !text.startsWith(reply.text)) return false;
  const row = session.entries.findLast(({ uuid }) => uuid === reply.uuid);
  if (row?.type === 'assistant' && text !== reply.text) {
    row.message.content = [{ type: 'text', text, citations: null }];
    events.emitSessionReplacement(session, session.entries.lastIndexOf(row));
  }
  return true;
}

export function processTextComplete(
  context: SessionContext,
  session: SessionInstance,
  { text, parentToolUseId, isIntermediate }: AgentEventOf<'text_complete'>,
): void {
  if (completeOvertakenReply(context, session, text)) return;
  const sealed = session.earlySealedTexts?.indexOf(textKey(text, parentToolUseId)) ?? -1;
  if (sealed < 0) {
    appendText(context, session, text, { parentToolUseId, isFinal: !isIntermediate });
    return;
  }
  session.earlySealedTexts?.splice(sealed, 1);
  clearStreamingText(session);
}

/**
 * A tool call is reported before the completion of the text in front of it. That text becomes a row now, to keep
 * the order, and is marked so that its completion does not add it again.
 */
export function sealStreamingText(context: SessionContext, session: SessionInstance): void {
  const { streamingText: text, streamingParentToolUseId: parentToolUseId } = session;
  if (!text) return;
  session.earlySealedTexts = [...(session.earlySealedTexts ?? []), textKey(text, parentToolUseId)];
  appendText(context, session, text, { parentToolUseId });
}

/** Keeps what the user has read so far of a reply that is being cut short. The engine's own record keeps it too. */
export function keepStreamedText(context: SessionContext, session: SessionInstance): void {
  const { streamingText: text, streamingParentToolUseId: parentToolUseId } = session;
  if (text) appendText(context, session, text, { parentToolUseId });
}

/**
 * The engine goes on with its reply until a steered-in message reaches it. That reply becomes a row above the
 * message now, so that its rest does not show up below.
 */
export function overtakeStreamingText(context: SessionContext, session: SessionInstance): void {
  const { streamingTargetUuid: uuid, streamingText: text } = session;
  if (!uuid || !text) return;
  keepStreamedText(context, session);
  session.overtakenReply = { uuid, text };
}
