import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { appendEntry, replaceEntry } from '../turn/transcript-rows';
import { clearStreamingText } from '../turn/turn-start';
import { buildAssistantEntry } from './assistant-entries';

type CompleteText = Pick<AgentEventOf<'text_complete'>, 'text' | 'uuid' | 'parentToolUseId'>;

function textEntry(
  session: SessionInstance,
  { text, ...row }: CompleteText & { isFinal?: boolean },
): ReturnType<typeof buildAssistantEntry> {
  return buildAssistantEntry(session, { type: 'text', text, citations: null }, row);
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

/** What is still streaming broke off with its connection. The reply is written anew, perhaps with other words or none. */
export function processReplyStarted({ events }: SessionContext, session: SessionInstance): void {
  if (!session.streamingTargetUuid) return;
  clearStreamingText(session);
  events.sendEvent(
    { type: 'text_delta', sessionId: session.id, targetUuid: generateMessageId(), delta: '' },
    session.workspace.id,
  );
}

/** True when the text is the whole of the overtaken reply, whose row it then completes in place. */
function completeOvertakenReply(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'text_complete'>,
): boolean {
  const reply = session.overtakenReply;
  session.overtakenReply = undefined;
  if (!reply || !event.text.startsWith(reply.text)) return false;
  const index = session.entries.findLastIndex(({ uuid }) => uuid === reply.uuid);
  if (index >= 0) replaceEntry(context, session, index, textEntry(session, event));
  return true;
}

export function processTextComplete(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'text_complete'>,
): void {
  if (completeOvertakenReply(context, session, event)) return;
  const { streamingTargetUuid, streamingParentToolUseId } = session;
  // A sub-agent can finish a text while the main agent is in the middle of one.
  const isStreamed = streamingParentToolUseId === event.parentToolUseId;
  if (isStreamed) clearStreamingText(session);
  const entry = textEntry(session, { ...event, isFinal: !event.isIntermediate });
  appendEntry(context, session, entry, isStreamed ? streamingTargetUuid : undefined);
  context.persistSession(session);
}

/** Keeps what the user has read so far of a reply that is being cut short. The engine's own record keeps it too. */
export function keepStreamedText(context: SessionContext, session: SessionInstance): void {
  const {
    streamingText: text,
    streamingTargetUuid: uuid,
    streamingParentToolUseId: parentToolUseId,
  } = session;
  if (!text) return;
  clearStreamingText(session);
  appendEntry(context, session, textEntry(session, { text, uuid, parentToolUseId }), uuid);
  context.persistSession(session);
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
