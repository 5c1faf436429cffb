import { clearRuntimeResumeBinding } from '../../session-runtime/local/runtime-binding';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { dropAgent } from '../turn/drop-agent';
import { deriveRetryInput } from './attachment-recovery';

/** The next turn starts a new engine session; so does the first turn after a restart. Returns the old one's id. */
function forgetEngineSession(
  context: SessionContext,
  session: SessionInstance,
  reason: string,
): string | undefined {
  context.stopGoalConvergenceWatch(session.id);
  const droppedId = clearRuntimeResumeBinding(session, { log: context.log, reason });
  dropAgent(session);
  context.persistSession(session);
  context
    .flushSession(session.id)
    .catch((error: unknown) => context.log.warn(`Failed to write session ${session.id}:`, error));
  return droppedId;
}

function detachTaskBindingForRetry(context: SessionContext, session: SessionInstance): void {
  const taskId = session.todoTaskId;
  if (!taskId) return;
  session.todoTaskId = undefined;
  forgetEngineSession(context, session, 'task retry detached');
  context.log.info(`Detached task ${taskId} from session ${session.id} before retry`);
  context.events.emitSessionReplacement(session);
}

function clearSdkSessionForAttachmentPayloadRecovery(
  context: SessionContext,
  session: SessionInstance,
): void {
  const droppedId = forgetEngineSession(context, session, 'attachment payload recovery');
  if (droppedId)
    context.log.warn(`Cleared SDK session ${droppedId} for ${session.id} after attachment payload recovery`);
}

/** Sends the last message of an idle session again. */
export async function retryLastMessage(context: SessionContext, sessionId: string): Promise<void> {
  const session = context.sessions.resolve(sessionId);
  if (!session) {
    context.log.warn(`retryLastMessage: session ${sessionId} not found`);
    return;
  }
  await context.ensureMessagesLoaded(session);
  const retry = isSessionActive(session) ? null : deriveRetryInput(session.entries);
  if (!retry) return;

  const { message, storedAttachments, recoveryBlock } = retry;
  detachTaskBindingForRetry(context, session);
  if (recoveryBlock) clearSdkSessionForAttachmentPayloadRecovery(context, session);
  await context.sendMessage(session.id, message, undefined, storedAttachments, {
    isRetry: true,
    ultrathinkEnabled: false,
    ...(recoveryBlock && { attachmentRecoveryAttempt: true, modelContextBlocks: [recoveryBlock] }),
  });
}
