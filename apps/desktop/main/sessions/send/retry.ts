import { findRetryableTurn } from '@ostral/core/transcript/turns';
import { rememberEditedFiles } from '../metadata/edited-files';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { admit } from '../turn/admission';
import { startWake } from '../turn/wake-turn';
import { deriveRetryInput } from './attachment-recovery';
import { describeEarlierAttempt } from './earlier-attempt';
import { rewindNewestTurn } from './rewind-turn';
import { startSend } from './send-message';

async function startRetry(context: SessionContext, session: SessionInstance): Promise<{ result?: unknown }> {
  await context.ensureMessagesLoaded(session);
  // A message that came first, or a first press of the same button, may leave nothing to repeat.
  const isBusy = isSessionActive(session) || session.isQueueMoving;
  const turn = isBusy ? undefined : findRetryableTurn(session.entries);
  if (!turn) return {};
  await rememberEditedFiles(session);
  const earlierAttempt = describeEarlierAttempt(turn);
  if (!turn.message) {
    await rewindNewestTurn(context, session);
    startWake(context, session, {
      modelContextBlocks: [...(session.wakeContext ?? []), ...(earlierAttempt ? [earlierAttempt] : [])],
    });
    return {};
  }

  const { message, storedAttachments, recoveryBlock } = deriveRetryInput(session.entries, turn.message);
  const modelContextBlocks = [
    ...(session.untoldContext?.get(turn.message.uuid) ?? []),
    ...(recoveryBlock ? [recoveryBlock] : []),
    ...(earlierAttempt ? [earlierAttempt] : []),
  ];
  return startSend(context, session, {
    message,
    storedAttachments,
    options: {
      isRetry: true,
      ultrathinkEnabled: false,
      badges: turn.message.ostral?.badges,
      isFromUser: turn.message.ostral?.mayNameFiles,
      ...(recoveryBlock && { attachmentRecoveryAttempt: true }),
      ...(modelContextBlocks.length > 0 && { modelContextBlocks }),
    },
  });
}

/** Repeats the newest turn of an idle session, if it was stopped or has failed. */
export async function retryLastMessage(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`retryLastMessage: session ${sessionId} not found`);
    return;
  }
  const { result } = await admit(session, () => startRetry(context, session));
  await result;
}
