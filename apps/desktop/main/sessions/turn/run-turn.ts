import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { refreshIdleAgentCredentialsBeforeSend } from '../connections/agent-credentials';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { dispatchTurn } from './dispatch-turn';
import { prepareTurn } from './prepare-turn';
import type { SendErrorSource } from './send-failure';
import type { TurnHandle } from './turn-handle';
import { SessionTurnLifecycleController } from './turn-lifecycle';
import type { SessionTurnRequest } from './turn-request';
import { startSessionTurnProcessing } from './turn-start';

const SAVE_WAIT_MS = 2000;

/**
 * On a full disk the engine loses what is said, and its next process all that came before. A file that another program has
 * open is soon free again, and holds up no message.
 */
async function requireRoom({ store }: SessionContext, { id }: SessionInstance): Promise<void> {
  try {
    await withDeadline(store.requireSaved(id), SAVE_WAIT_MS);
  } catch (cause) {
    const message = `This chat cannot be saved, so the agent has not begun. Free up disk space and try again. (${toErrorMessage(cause)})`;
    throw new Error(message, { cause });
  }
}

/** Whether the user has stopped the session, or put it away, while the message waited for the one before it. */
function isCalledOff({ sessions }: SessionContext, session: SessionInstance): boolean {
  return session.stopCause === 'user_stop' || session.isArchived === true || !sessions.has(session.id);
}

/**
 * Runs a turn up to the point where the agent has its message. The session is running before the first wait.
 * A failure of the turn is shown in the transcript and does not reject.
 */
export async function runTurn(
  context: SessionContext,
  session: SessionInstance,
  request: SessionTurnRequest,
): Promise<void> {
  // The engine would never hear of a message whose turn is replaced before it has taken that message up. Nothing may
  // wait between this loop and the turn's start, or two messages could replace each other.
  let waitedFor: TurnHandle | undefined;
  while (isSessionActive(session) && session.currentTurn && session.currentTurn !== waitedFor) {
    waitedFor = session.currentTurn;
    await waitedFor.taken;
  }
  if (waitedFor && isCalledOff(context, session)) {
    request.telemetry?.finish('interrupted', { 'turn.stall_class': 'stopped_before_processing' });
    return;
  }

  const forceCredentialRefresh = refreshIdleAgentCredentialsBeforeSend(context, session);

  const replacesTurn = isSessionActive(session);
  session.currentTurn?.supersede(request.turnId);
  startSessionTurnProcessing(context, session);
  const lifecycle = new SessionTurnLifecycleController(context, session, request.telemetry);
  session.currentTurn = lifecycle;
  // A crash must not hide that the agent was woken. A message has told of its turn already.
  if (!request.hasUserRow) {
    context.persistSession(session);
    void context.flushSession(session.id);
  }
  request.telemetry?.recordTurnPhase('session_running_emitted');
  const room = requireRoom(context, session);
  // It counts only once the agent is to begin.
  room.catch(() => {});

  let errorSource: SendErrorSource = 'chat-startup';
  try {
    const prepared = await prepareTurn(context, session, {
      request,
      lifecycle,
      forceCredentialRefresh,
      replacesTurn,
    });
    errorSource = 'chat';
    if (!prepared) return;
    await room;
    await dispatchTurn(context, session, prepared);
  } catch (error) {
    await lifecycle.fail(error, errorSource);
  }
}
