import type { PendingInput, SendPriority } from '@ostral/core/sessions/pending-input';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { KeptFile } from '@ostral/shared/config/draft-files';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { deleteStoredAttachment } from '../../attachments/store-attachment';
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

export const isQueued = ({ pendingInputs }: SessionInstance, input: PendingInput) =>
  pendingInputs.some(({ id }) => id === input.id);

/** The next message that goes by itself. */
export function nextPendingInput({ pendingInputs }: SessionInstance, index = 0): PendingInput | undefined {
  return pendingInputs.slice(index).find(({ isHeld }) => !isHeld);
}

/** What waits at a stop goes only when the user sends it. */
export function holdPendingInputs(context: SessionContext, session: SessionInstance): void {
  if (!nextPendingInput(session)) return;
  replaceQueue(
    context,
    session,
    session.pendingInputs.map((input) => ({ ...input, isHeld: true })),
  );
  // A crash must not let them go.
  void context.flushSession(session.id);
}

/** Takes a message out of the queue. False when it has already left it, or is held there. */
export function takePendingInput(
  context: SessionContext,
  session: SessionInstance,
  input: PendingInput,
): boolean {
  if (!session.pendingInputs.some(({ id, isHeld }) => id === input.id && !isHeld)) return false;
  replaceQueue(
    context,
    session,
    session.pendingInputs.filter(({ id }) => id !== input.id),
  );
  return true;
}

async function dispatchPendingInput(
  context: SessionContext,
  session: SessionInstance,
  input: PendingInput,
  priority?: SendPriority,
): Promise<void> {
  const index = session.pendingInputs.indexOf(input);
  const generation = session.processingGeneration;
  try {
    await context.sendPendingInput(session, input, priority);
  } catch (error) {
    context.log.error(`Failed to send queued message ${input.id}:`, error);
    recordError(error, { 'error.source': 'chat-queue', 'session.id': session.id });
  }
  // The end of a turn sends the next one. Without a turn, the next must not have to wait for this one.
  if (generation !== session.processingGeneration) return;
  if (session.heldBackSend?.id === input.id) session.isQueueMoving = false;
  else processNextPendingInput(context, session, isQueued(session, input) ? index + 1 : index);
}

function toPendingInput(
  context: SessionContext,
  session: SessionInstance,
  { message, storedAttachments, options }: OutgoingMessage,
): PendingInput {
  const { priority = 'next', ...kept } = options;
  return {
    id: generateMessageId(),
    content: message,
    queuedAt: context.monotonic(),
    ...(session.workingDirectory && { folder: session.workingDirectory }),
    priority,
    ...(storedAttachments?.length ? { storedAttachments } : {}),
    ...(Object.keys(kept).length > 0 && { options: kept }),
  };
}

/** Resolves once the message is on disk. The queue is first in, first out: "later" is not ordered behind "next". */
export async function queueSessionPendingInput(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
): Promise<PendingInput> {
  const queued = toPendingInput(context, session, outgoing);
  replaceQueue(context, session, [...session.pendingInputs, queued]);
  context.services.trackEvent('desktop_chat_message_queued', {
    session_id: session.id,
    workspace_id: session.workspace.id,
    queue_depth: session.pendingInputs.length,
  });
  await context.flushSession(session.id);
  return queued;
}

/** For a message that the user has yet to decide on. Resolves once it is on disk, where it outlives a quit and a crash. */
export async function holdInQueue(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
): Promise<PendingInput> {
  const held = { ...(outgoing.queued ?? toPendingInput(context, session, outgoing)), isHeld: true };
  const queue = outgoing.queued ? session.pendingInputs : [...session.pendingInputs, held];
  replaceQueue(
    context,
    session,
    queue.map((input) => (input.id === held.id ? held : input)),
  );
  await context.flushSession(session.id);
  return held;
}

/** For a message that the user gets back. */
export function toDraftFiles(
  { services }: SessionContext,
  { id: sessionId, workspace }: SessionInstance,
  { storedAttachments = [] }: PendingInput,
): Promise<KeptFile>[] {
  const location = { workspaceRootPath: workspace.rootPath, sessionId };
  return storedAttachments.map((file) => services.toDraftFile(location, file));
}

/** Lets a held message go in its turn. */
export function releasePendingInput(
  context: SessionContext,
  session: SessionInstance,
  { isHeld: _, ...released }: PendingInput,
): void {
  replaceQueue(
    context,
    session,
    session.pendingInputs.map((input) => (input.id === released.id ? released : input)),
  );
  processNextPendingInput(context, session);
}

/** Sends the next queued message on the next turn of the event loop. If the session is busy by then, it stays queued. */
export function processNextPendingInput(context: SessionContext, session: SessionInstance, index = 0): void {
  session.isQueueMoving = true;
  setImmediate(() => {
    const next = nextPendingInput(session, index);
    if (next && !session.isArchived && !isSessionActive(session) && context.sessions.has(session.id))
      void dispatchPendingInput(context, session, next);
    else session.isQueueMoving = false;
  });
}

/**
 * Sends a queued message at once, ending the running turn; where that cannot be done, it goes first in the queue. One that a
 * stop holds only has its turn again: what runs may be the one before it, which the user has let go a moment earlier.
 */
export function pendingInputPromoteNow(context: SessionContext, sessionId: string, inputId: string): void {
  const session = context.sessions.require(sessionId);
  const input = session.pendingInputs.find(({ id }) => id === inputId);
  if (!input) return;
  if (input.isHeld) {
    releasePendingInput(context, session, input);
    return;
  }
  if (isSessionActive(session) && session.agent && !isMiniMaxManagedSession(session)) {
    void dispatchPendingInput(context, session, input, 'now');
    return;
  }
  replaceQueue(context, session, [input, ...session.pendingInputs.filter((queued) => queued !== input)]);
  processNextPendingInput(context, session);
}

/** Takes a message out of the queue for good, with its files once they were `copied`. */
export function dropPendingInput(
  context: SessionContext,
  session: SessionInstance,
  { id: inputId, storedAttachments = [] }: PendingInput,
  copied?: Promise<unknown>,
): void {
  replaceQueue(
    context,
    session,
    session.pendingInputs.filter(({ id }) => id !== inputId),
  );
  const location = { workspaceRootPath: session.workspace.rootPath, sessionId: session.id };
  // A crash must not bring it back, least of all without its files.
  void Promise.all([context.flushSession(session.id), copied])
    .then(() => Promise.all(storedAttachments.map((file) => deleteStoredAttachment(location, file))))
    .catch((error: unknown) => context.log.warn('The files of a deleted message were left:', error));
}

/** Answers its files, so that the page can give the whole message back, or null where it has left the queue already. */
export async function pendingInputDelete(
  context: SessionContext,
  sessionId: string,
  inputId: string,
): Promise<KeptFile[] | null> {
  const session = context.sessions.require(sessionId);
  const deleted = session.pendingInputs.find(({ id }) => id === inputId);
  if (!deleted) return null;
  const copied = Promise.allSettled(toDraftFiles(context, session, deleted));
  dropPendingInput(context, session, deleted, copied);
  return (await copied).flatMap((copy) => (copy.status === 'fulfilled' ? copy.value : []));
}
