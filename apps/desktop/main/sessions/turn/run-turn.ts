import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isDurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { findRetryableTurn } from '@ostral/core/transcript/turns';
import { synthesizeUndeliveredEvents } from '@ostral/shared/prompts/resolved-events';
import { isUserStop } from '@ostral/shared/sessions/transcript/interruption';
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

/** A task's agent has its own way to ask: a request that stays in the task list until the user sees it. */
function unattendedBlock({ todoTaskId }: SessionInstance) {
  const ending = todoTaskId
    ? 'ask for it with `mcp__tasks__request_current_task_input_from_user`, which waits for no answer and stays in their task list.'
    : 'end with what is waiting for them.';
  return createOstralContextBlock(
    'unattended',
    `Nobody is watching this run, and nobody can answer a question while it lasts: the tools that wait for the user are not offered. Make the safe choice yourself, leave undone what only the user can do or decide, and ${ending}`,
  );
}

/** A message of the user's may answer what the agent asked, which would then be answered and acted on once more. */
function openRequestsBlock({ pendingUserActionRequests }: SessionInstance) {
  const open = pendingUserActionRequests
    .filter(isDurablePendingUserActionRequest)
    .map((request) =>
      request.type === 'ask_user_question'
        ? { request_id: request.requestId, question: request.request.questions[0]?.question }
        : { request_id: request.requestId, browser_action: request.reason },
    );
  const text =
    open.length === 0
      ? 'None of your requests is open in the task list. Any that you made was answered or dismissed.'
      : `These of your requests are still open in the task list. Any other was answered or dismissed. If one is answered by now, or no longer needed, delete it with \`mcp__tasks__delete_current_task_input_request\` or \`mcp__tasks__delete_current_task_browser_action_request\`.\n${withoutSpecialTags(JSON.stringify(open, null, 2))}`;
  return createOstralContextBlock('open_requests', `<open_requests>\n${text}\n</open_requests>`);
}

/** The user forks a chat to keep what was made there. All answers are older than the fork until it gives one itself. */
function forkBlocks({ entries, createdAt = 0 }: SessionInstance) {
  const answeredAt = entries.findLast(({ type }) => type === 'assistant')?.timestamp;
  if (!answeredAt || new Date(answeredAt).getTime() >= createdAt) return [];
  const text =
    'The user has forked this chat from another, to keep that as it is. The files in the folder of this chat are copies. All others are those of the other chat, too: save what you change in one under a new name, unless the user wants that very file changed.';
  return [createOstralContextBlock('forked', text)];
}

/** The engine tells the agent that the user refused the call at which the application ended. */
function cutShortBlocks({ entries }: SessionInstance, { hasUserRow, turnId }: SessionTurnRequest) {
  const own = hasUserRow ? entries.findIndex(({ uuid }) => uuid === turnId) : -1;
  const setback = findRetryableTurn(own < 0 ? entries : entries.slice(0, own))?.setback;
  if (!setback || isUserStop(setback)) return [];
  const text =
    'Your work before this was cut short, by a failure or because Ostral was closed. Where it ends with "[Request interrupted by user for tool use]", the user did nothing of the kind: the call or question before it was neither refused nor answered. What the user did refuse stays refused. Finish that work if what follows calls for it, and else tell the user that it is still to be done.';
  return [createOstralContextBlock('cut_short', text)];
}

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

  const undelivered = synthesizeUndeliveredEvents(request.takesContext ? session.entries : []);
  const contextBlocks = request.takesContext
    ? [
        ...(request.options.modelContextBlocks ?? []),
        ...(request.isUnattended ? [unattendedBlock(session)] : []),
        ...(session.todoTaskId ? [openRequestsBlock(session)] : []),
        ...forkBlocks(session),
        ...cutShortBlocks(session, request),
        ...undelivered.contextBlocks,
      ]
    : [];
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
      contextBlocks,
      eventUuids: undelivered.deliveredUuids,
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
