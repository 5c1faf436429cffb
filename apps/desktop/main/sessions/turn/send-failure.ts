import type { Attributes } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { recordError } from '@ostral/shared/telemetry/record-error';
import type { SessionContext } from '../session-context';
import type { SessionTerminalOutcome } from '../session-events';
import type { SessionInstance } from '../session-instance';
import { emitOstralError } from './transcript-rows';

/** "chat-startup" is the preparation of a turn, and "chat" the handing of its message to the agent. */
export type SendErrorSource = 'chat-startup' | 'chat';

export function outcomeSubject(
  session: SessionInstance,
): Pick<SessionTerminalOutcome, 'sessionId' | 'workspaceId' | 'label' | 'triggeredBy'> {
  const { id: sessionId, workspace, label = null, triggeredBy } = session;
  return { sessionId, workspaceId: workspace.id, label, triggeredBy };
}

/** Records a send that threw and shows it in the transcript. The caller ends the turn, if one began, and emits the outcome. */
export function settleSendFailure(
  context: SessionContext,
  session: SessionInstance,
  error: unknown,
  source: SendErrorSource,
): { outcome: SessionTerminalOutcome; attributes: Attributes } {
  const message = toErrorMessage(error);
  const errorCode = source === 'chat-startup' && error instanceof Error ? error.name : undefined;
  context.log.error(source === 'chat' ? 'Error in chat:' : 'Error preparing send:', error);
  recordError(error, { 'error.source': source, 'session.id': session.id });
  emitOstralError(context, session, {
    message: error instanceof Error ? message : 'Unknown error',
    errorCode,
  });
  context.persistSession(session);
  return {
    attributes: withoutUndefined({
      'error.source': source,
      'error.message': message,
      'error.code': errorCode,
    }),
    outcome: withoutUndefined({
      ...outcomeSubject(session),
      reason: 'error',
      producedFinalAssistant: false,
      errorCode,
      errorMessage: message,
      errorOriginalError: message,
    }),
  };
}
