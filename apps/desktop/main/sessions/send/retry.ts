import {
  createOstralContextBlock,
  OSTRAL_CONTEXT_BLOCK_LIMITS,
  type OstralContextBlock,
  truncateContextContent,
} from '@ostral/core/agent/context-block';
import { getLeadingSlashCommandName } from '@ostral/core/agent/slash-commands';
import { formatAttachmentContext } from '@ostral/core/sessions/attachment-context';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import type { SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { findRetryableTurn, isSetback, readTurns } from '@ostral/core/transcript/turns';
import { getThinCloudEnabled } from '@ostral/shared/config/feature-gates';
import { isUserStop } from '@ostral/shared/sessions/transcript/interruption';
import { copySessionRuntime } from '../../session-runtime/local/fork';
import { rememberEditedFiles } from '../metadata/edited-files';
import { unarchiveSession } from '../metadata/flag-and-archive';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { admit } from '../turn/admission';
import { dropAgent } from '../turn/drop-agent';
import { withoutWritten } from '../turn/missed-messages';
import { whenWritten } from '../turn/notes/wait';
import { startWake } from '../turn/wake-turn';
import { describeAttachmentRecovery } from './attachment-recovery';
import type { OutgoingMessage } from './outgoing-message';
import { startSend } from './send-message';

const RETRY_NOTE =
  'Your last turn was stopped or has failed, and the user has pressed "Retry": finish what it was for, and what the messages below were for, in their order, except what a later one repeats, corrects or takes back. All that you did for them has stayed, so go on from there and do nothing twice. A call that was cut short may have run in part, and the user has not refused it. If you were stopped, your sub-agents and background commands have ended.';

/** Leaves room for the note, and for the marks around the message, which must close even when it is cut. */
const MAX_MESSAGE_CHARS = OSTRAL_CONTEXT_BLOCK_LIMITS.retry - 4000;

/** A compaction is the engine's own work. */
function isCompaction(message: UserEntry): boolean {
  return getLeadingSlashCommandName(visibleSessionEntryText(message)) === 'compact';
}

/** The messages since the last answer, but for those that the user has stopped. */
function findUnanswered(entries: readonly SessionEntry[]): UserEntry[] {
  const turns = readTurns(entries);
  return turns
    .slice(turns.findLastIndex(({ answer }) => answer) + 1)
    .flatMap(({ message, setback }) =>
      message && !isCompaction(message) && !(setback && isUserStop(setback)) ? message : [],
    );
}

/** The agent has the messages already, but may have done much since. */
function describeRetry(messages: readonly UserEntry[]): OstralContextBlock {
  const lines = messages.flatMap((message) => {
    // The user may have pasted what others wrote.
    const text = truncateContextContent(
      withoutSpecialTags(visibleSessionEntryText(message)),
      Math.floor(MAX_MESSAGE_CHARS / messages.length),
    );
    const files = message.ostral?.attachments?.flatMap((file) => formatAttachmentContext(file) ?? []) ?? [];
    const writtenAt = whenWritten(message);
    const time = writtenAt ? ` of ${timeForAgent(writtenAt)}` : '';
    return [
      ...(text ? [`The user's message${time} was: <user_message>${text}</user_message>`] : []),
      ...files,
    ];
  });
  return createOstralContextBlock('retry', [RETRY_NOTE, ...lines].join('\n'));
}

/** The same conversation would be refused again, so the agent goes on in a copy without its pictures and documents. */
async function leaveMediaBehind(context: SessionContext, session: SessionInstance): Promise<void> {
  const { agent } = session;
  context.stopGoalConvergenceWatch(session.id);
  dropAgent(session);
  await agent?.hasLeft;
  await copySessionRuntime(session, { dropMedia: true });
  context.persistSession(session);
}

/**
 * Whether the agent can be told of a message only by sending it again. It may never have had it, as when its engine could
 * not be started. In the cloud it hears nothing but messages.
 */
async function mustBeSentAnew(
  context: SessionContext,
  session: SessionInstance,
  message: UserEntry,
): Promise<boolean> {
  if (isCompaction(message) || getThinCloudEnabled()) return true;
  const unsent = message.isUnsent ? await withoutWritten(context, session, [message]) : [];
  return unsent.length > 0;
}

function asOutgoing(
  session: SessionInstance,
  message: UserEntry,
  retryBlocks: OstralContextBlock[],
): OutgoingMessage {
  const { attachments, badges, mayNameFiles } = message.ostral ?? {};
  const untold = session.untoldContext?.[message.uuid] ?? [];
  const modelContextBlocks = [...untold.filter(({ kind }) => kind !== 'retry'), ...retryBlocks];
  return {
    message: visibleSessionEntryText(message),
    storedAttachments: attachments,
    replaces: message.uuid,
    writtenAt: whenWritten(message),
    options: { internalCaller: true, badges, isFromUser: mayNameFiles, modelContextBlocks },
  };
}

async function startRetry(context: SessionContext, session: SessionInstance): Promise<{ result?: unknown }> {
  await context.ensureMessagesLoaded(session);
  // A message that came first, or a first press of the same button, may leave nothing to repeat.
  const isBusy = isSessionActive(session) || session.isQueueMoving;
  const turn = isBusy ? undefined : findRetryableTurn(session.entries);
  if (!turn) return {};
  await rememberEditedFiles(session);
  if (session.isArchived) await unarchiveSession(context, session.id);
  const recovery = describeAttachmentRecovery(session.entries, turn);
  if (recovery) await leaveMediaBehind(context, session);

  const { message } = turn;
  const isSentAnew = message && (await mustBeSentAnew(context, session, message));
  const setbacks = new Set<SessionEntry>(turn.rows.filter(isSetback));
  const shown = session.entries;
  session.entries = shown.filter((entry) => !setbacks.has(entry));
  context.events.emitSessionReplacement(session, shown);
  // With the newest, even if the user had stopped that.
  const unanswered = findUnanswered(session.entries);
  if (isSentAnew) {
    const others = unanswered.filter((each) => each !== message);
    const retryBlocks = others.length > 0 ? [describeRetry(others)] : [];
    return startSend(context, session, asOutgoing(session, message, retryBlocks));
  }
  startWake(context, session, {
    retry: {
      message: message ? visibleSessionEntryText(message) : '',
      modelContextBlocks: [describeRetry(unanswered), ...(recovery ? [recovery] : [])],
    },
  });
  return {};
}

/**
 * Takes back the stop or failure with which an idle session has ended, and has the agent go on with all since its last
 * answer that the user has not stopped. The questions and all that was done for them stay.
 */
export async function retryLastMessage(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`retryLastMessage: session ${sessionId} not found`);
    return;
  }
  const { result } = await admit(session, () => startRetry(context, session));
  await result;
}
