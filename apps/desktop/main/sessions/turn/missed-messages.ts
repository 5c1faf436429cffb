import { getLeadingSlashCommandName } from '@ostral/core/agent/slash-commands';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { UserEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import type { MissedMessage } from '@ostral/shared/agent/chat-options';
import { readSdkTranscriptFromBinding } from '@ostral/shared/sessions/engine/read-transcript';
import { messagesAtRisk } from '@ostral/shared/sessions/transcript/insertions';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { prepareModelAttachmentsForSend } from '../send/model-attachments';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { describeWait, whenWritten } from './notes/wait';
import { type SessionTurnRequest, turnStartOf } from './turn-request';
import { markUserEntrySent } from './user-entries';

/** An engine that is closed has two seconds to exit. */
const LEAVE_WAIT_MS = 4000;

/**
 * Those since the last message that the engine surely has: one that was stopped or has crashed can have taken up a message,
 * but not written it down. Those that came after the turn's own are still on their way. A compaction that was stopped
 * is not made up for.
 */
function findMissedMessages({ entries, agent }: SessionInstance, request: SessionTurnRequest): UserEntry[] {
  const last = entries.findIndex(({ uuid }) => uuid === turnStartOf(request));
  const earlier = entries.slice(0, last + 1).filter(({ uuid }) => uuid !== request.turnId);
  const atRisk = agent?.isEngineAlive ? undefined : messagesAtRisk(earlier);
  const messages = earlier.filter(isUserMessage);
  return messages
    .slice(messages.findLastIndex((message) => !message.isUnsent && !atRisk?.has(message)) + 1)
    .filter((entry) => getLeadingSlashCommandName(visibleSessionEntryText(entry)) !== 'compact');
}

/**
 * Without those that the engine has after all, as it can write one down only while it is being ended. It knows one by its
 * uuid if told of it again, but not where it took it up in the middle of a turn.
 */
export async function withoutWritten(
  context: SessionContext,
  session: SessionInstance,
  missed: UserEntry[],
): Promise<UserEntry[]> {
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  if (missed.length === 0 || !sdkSessionId) return missed;
  await withDeadline(Promise.resolve(session.agent?.hasLeft), LEAVE_WAIT_MS);
  const rows = await readSdkTranscriptFromBinding({ sdkSessionId, sdkCwd });
  const written = new Set(rows.map(({ uuid }) => uuid));
  for (const { uuid } of missed) if (written.has(uuid)) markUserEntrySent(context, session, uuid);
  // One that is written down has brought those before it along.
  return missed.slice(missed.findLastIndex(({ uuid }) => written.has(uuid)) + 1);
}

/** The agent is to know every message that the user sees, also one that was stopped before it got there. */
export async function prepareMissedMessages(
  context: SessionContext,
  session: SessionInstance,
  turn: SessionTurnRequest,
): Promise<MissedMessage[]> {
  const missed = await withoutWritten(context, session, findMissedMessages(session, turn));
  return Promise.all(
    missed.map(async (entry) => {
      const text = visibleSessionEntryText(entry);
      const { attachments = [] } = await prepareModelAttachmentsForSend(session, {
        message: text,
        storedAttachments: entry.ostral?.attachments,
        options: {},
      });
      const contextBlocks = [
        ...(session.untoldContext?.[entry.uuid] ?? []),
        ...(describeWait(session, { writtenAt: whenWritten(entry) })?.contextBlocks ?? []),
      ];
      return { uuid: entry.uuid, text, attachments, contextBlocks };
    }),
  );
}
