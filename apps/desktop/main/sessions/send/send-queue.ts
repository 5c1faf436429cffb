import type { PendingInput, SendPriority } from '@ostral/core/sessions/pending-input';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { isMiniMaxManagedSession } from './minimax-session';
import type { OutgoingMessage } from './outgoing-message';

function replaceQueue(
  context: SessionContext,
  session: SessionInstance,
  pendingInputs: PendingInput[],
): void {
  session.pendingInputs = pendingInputs;
  context.persistSession(session);
  context.events.sendUpdate(session, { kind: 'pending_inputs', pendingInputs: [...pendingInputs] });
}

function dispatchPendingInput(
  context: SessionContext,
  session: SessionInstance,
  input: PendingInput,
  priority: SendPriority = input.priority ?? 'next',
): void {
  replaceQueue(
    context,
    session,
    session.pendingInputs.filter((queued) => queued !== input),
  );
  context
    .sendMessage(session.id, input.content, undefined, input.storedAttachments, {
      ...input.options,
      priority,
    })
    .catch((error: unknown) => {
      context.log.error(`Failed to send queued message ${input.id}:`, error);
      recordError(error, { 'error.source': 'chat-queue', 'session.id': session.id });
    });
}

/** The queue is first in, first out: "later" is not ordered behind "next". */
export function queueSessionPendingInput(
  context: SessionContext,
  session: SessionInstance,
  { message, storedAttachments, options }: OutgoingMessage,
): void {
  const { priority = 'next', isRetry: _isRetry, ...kept } = options;
  const input: PendingInput = {
    id: generateMessageId(),
    content: message,
    queuedAt: context.monotonic(),
    priority,
    ...(storedAttachments?.length ? { storedAttachments } : {}),
    ...(Object.keys(kept).length > 0 && { options: kept }),
  };
  replaceQueue(context, session, [...session.pendingInputs, input]);
  context.services.trackEvent('desktop_chat_message_queued', {
    session_id: session.id,
    workspace_id: session.workspace.id,
    queue_depth: session.pendingInputs.length,
  });
}

/** Sends the first queued message on the next turn of the event loop. If the session is busy by then, it stays first. */
export function processNextPendingInput(context: SessionContext, session: SessionInstance): void {
  setImmediate(() => {
    const [next] = session.pendingInputs;
    if (next && !session.isArchived && !isSessionActive(session) && context.sessions.has(session.id))
      dispatchPendingInput(context, session, next);
  });
}

/** Sends a queued message at once, ending the running turn; where that cannot be done, it goes first in the queue. */
export function pendingInputPromoteNow(context: SessionContext, sessionId: string, inputId: string): void {
  const session = context.sessions.require(sessionId);
  const input = session.pendingInputs.find(({ id }) => id === inputId);
  if (!input) return;
  if (isSessionActive(session) && session.agent && !isMiniMaxManagedSession(session)) {
    dispatchPendingInput(context, session, input, 'now');
    return;
  }
  replaceQueue(context, session, [input, ...session.pendingInputs.filter((queued) => queued !== input)]);
  processNextPendingInput(context, session);
}

export function pendingInputDelete(context: SessionContext, sessionId: string, inputId: string): void {
  const session = context.sessions.require(sessionId);
  const remaining = session.pendingInputs.filter(({ id }) => id !== inputId);
  if (remaining.length < session.pendingInputs.length) replaceQueue(context, session, remaining);
}
