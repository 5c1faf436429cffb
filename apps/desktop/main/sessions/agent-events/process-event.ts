import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { updateBackgroundTaskProgress } from '../background/background-task-list';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { emitOstralNotice } from '../turn/transcript-rows';
import { setActiveState } from '../turn/turn-start';
import { keepShownRows, processError, processTypedError } from './error-events';
import { processBackgrounded, processGoalStatus, processTaskNotification } from './task-events';
import { processReplyStarted, processTextComplete, processTextDelta } from './text-events';
import { processToolResult, processToolStart } from './tool-events';
import {
  processCompactBoundary,
  processLimitReached,
  processSdkLifecycle,
  processUsageUpdate,
} from './usage-events';

function emitState({ events }: SessionContext, session: SessionInstance): void {
  events.sendUpdate(session, {
    kind: 'session_state',
    state: session.sessionState,
    currentStatus: session.currentStatus,
  });
}

/** Turns one event of the agent into session state, live rows and events for the windows. It never ends a turn. */
export function processEvent(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEvent,
  /** The uuid of the row that the turn's own come after. */
  turnStart: string,
): void | Promise<void> {
  switch (event.type) {
    case 'reply_started':
      return processReplyStarted(context, session);
    case 'text_delta':
      return processTextDelta(context, session, event);
    case 'text_complete':
      return processTextComplete(context, session, event);
    case 'tool_start':
      return processToolStart(context, session, event);
    case 'tool_result':
      return processToolResult(context, session, event);
    case 'system_status':
      if (!isSessionActive(session)) return;
      session.currentStatus = { message: event.message, status: event.status };
      return emitState(context, session);
    case 'session_state': {
      // Only the turn's end makes a session idle: this report may be left over from the turn before.
      if (event.state === 'idle') return;
      const hasBegunByItself = !isSessionActive(session);
      // A command in the background can end just as its chat is put away, where nobody would see what the agent makes of it.
      if (hasBegunByItself && session.isArchived) return session.agent?.forceAbort('internal_error');
      setActiveState(context, session, event.state);
      // Only the sidecar can tell after a restart that this work was interrupted.
      if (hasBegunByItself) context.persistSession(session);
      return emitState(context, session);
    }
    case 'compact_boundary':
      return processCompactBoundary(context, session, event);
    case 'usage_update':
      return processUsageUpdate(context, session, event.usage);
    case 'limit_reached':
      return processLimitReached(session, event);
    case 'sdk_lifecycle':
      return processSdkLifecycle(context, session, event);
    case 'info':
      return emitOstralNotice(context, session, { message: event.message, level: 'info' });
    case 'error':
      keepShownRows(context, session, turnStart);
      return processError(context, session, event.message);
    case 'typed_error':
      keepShownRows(context, session, turnStart);
      return processTypedError(context, session, event.error);
    case 'task_backgrounded':
    case 'shell_backgrounded':
      return processBackgrounded(context, session, event);
    case 'task_progress':
      return updateBackgroundTaskProgress(context, session, event.toolUseId, event.elapsedSeconds);
    case 'task_notification':
      return processTaskNotification(context, session, event);
    case 'goal_status':
      return processGoalStatus(context, session, event);
    case 'user_message_received':
      session.overtakenReply = undefined;
      return;
    case 'shell_killed':
      return;
  }
}
