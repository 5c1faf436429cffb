import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

export function clearStreamingText(session: SessionInstance): void {
  session.streamingText = '';
  session.streamingTargetUuid = undefined;
  session.streamingParentToolUseId = undefined;
}

/** Only `onProcessingStopped` makes a session idle again, so the two keep the power manager's count in step. */
export function setActiveState({ services }: SessionContext, session: SessionInstance, state: string): void {
  if (!isSessionActive(session)) services.power.onSessionStarted();
  session.sessionState = state;
}

/** Makes a new turn the owner of the session. Whatever is left of an earlier one sees the generation move. */
export function startSessionTurnProcessing(context: SessionContext, session: SessionInstance): void {
  const lastMessageAt = Date.now();
  session.lastMessageAt = lastMessageAt;
  session.stopCause = undefined;
  session.processingGeneration += 1;
  session.isQueueMoving = false;
  // A mark that a stopped turn left would swallow the same text when a retry produces it again.
  if (!isSessionActive(session)) session.overtakenReply = undefined;
  clearStreamingText(session);
  setActiveState(context, session, 'running');
  context.events.sendUpdate(session, { kind: 'session_state', state: 'running', lastMessageAt });
}
