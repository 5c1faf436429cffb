import { findRetryableTurn } from '@ostral/core/transcript/turns';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import { deriveRetryInput } from './attachment-recovery';
import { rewindNewestTurn } from './rewind-turn';

/** Repeats the newest turn of an idle session, if it was stopped or has failed. */
export async function retryLastMessage(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`retryLastMessage: session ${sessionId} not found`);
    return;
  }
  await context.ensureMessagesLoaded(session);
  // A message on its way, or a first press of the same button, may leave nothing to repeat.
  let waitedFor: Promise<void> | undefined;
  while (session.sendAdmission !== waitedFor) {
    waitedFor = session.sendAdmission;
    await waitedFor;
  }
  const turn = isSessionActive(session) ? undefined : findRetryableTurn(session.entries);
  if (!turn) return;
  if (!turn.message) {
    await rewindNewestTurn(context, session);
    context.requestAgentWake(session);
    return;
  }

  const { message, storedAttachments, recoveryBlock } = deriveRetryInput(session.entries, turn.message);
  await context.sendMessage(session.id, message, undefined, storedAttachments, {
    isRetry: true,
    ultrathinkEnabled: false,
    badges: turn.message.ostral?.badges,
    isFromUser: turn.message.ostral?.mayNameFiles,
    ...(recoveryBlock && { attachmentRecoveryAttempt: true, modelContextBlocks: [recoveryBlock] }),
  });
}
