import { INTERRUPTION_NOTICE } from '@ostral/shared/sessions/transcript/interruption';
import { keepStreamedText } from '../agent-events/text-events';
import { holdPendingInputs } from '../send/send-queue';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { emitOstralNotice } from './transcript-rows';
import { onProcessingStopped } from './turn-end';

/** The session is idle by the time this returns its promise, which settles when the turn's end has been handled. */
export async function stopSessionTurnProcessing(
  context: SessionContext,
  session: SessionInstance,
  { silent, drainQueue }: { silent: boolean; drainQueue: boolean },
): Promise<void> {
  // Also between two turns, when the next message is about to go.
  if (!drainQueue) holdPendingInputs(context, session);
  if (!isSessionActive(session)) return;
  context.log.info('Cancelling processing for session:', session.id, silent ? '(silent)' : '');
  // Set first, so that whatever the agent reports while it aborts already counts as late.
  session.stopCause = silent ? 'silent_stop' : 'user_stop';
  keepStreamedText(context, session);
  session.agent?.forceAbort(session.stopCause);
  // Also for a chat that is put away: it can be taken out again.
  if (!drainQueue)
    emitOstralNotice(context, session, { ...INTERRUPTION_NOTICE, level: silent ? 'warning' : 'info' });
  await Promise.all([
    session.currentTurn?.finalize('interrupted', drainQueue),
    // Does something only for a session that is active without a turn of its own.
    onProcessingStopped(context, session, {
      reason: 'interrupted',
      generation: session.processingGeneration,
      drainQueue,
    }),
  ]);
}

/** After the user's stop the queued messages wait for the user; after a silent one the next is sent. */
export async function cancelProcessing(
  context: SessionContext,
  sessionId: string,
  silent = false,
): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (session) await stopSessionTurnProcessing(context, session, { silent, drainQueue: silent });
}
