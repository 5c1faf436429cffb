/*
 * Turns engine events about background work and goals into session state and transcript rows. A
 * call that moves to the background becomes an item of the session's task list, and a later
 * notification takes the item with its `taskId` off again. The row which that notification leaves
 * also serves as a memory, because a move reported after it for the same call is ignored.
 */
import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import { pickDefined } from '@ostral/core/records/pick';
import { buildGoalStatusEntry } from '@ostral/core/sessions/goal-commands';
import { isTaskNotificationEntry } from '@ostral/core/transcript/entry-predicates';
import { removeBackgroundTaskById, upsertBackgroundTask } from '../background/background-task-list';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { appendEntry, newRowIds } from '../turn/transcript-rows';

export function processBackgrounded(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'task_backgrounded' | 'shell_backgrounded'>,
): void {
  const { toolUseId, intent } = event;
  const id = event.type === 'task_backgrounded' ? event.taskId : event.shellId;
  // The engine tells of a command that ends just as it moves there in this order. A helper's id can come back with a new call.
  if (session.entries.some((entry) => isTaskNotificationEntry(entry) && entry.originToolUseId === toolUseId))
    return;
  const task = { sourceCallId: toolUseId, toolUseId, startTime: Date.now(), elapsedSeconds: 0, intent };
  if (event.type === 'task_backgrounded') {
    upsertBackgroundTask(context, session, { ...task, id, type: 'agent' });
    return;
  }
  if (event.command) {
    // The list item made below does not carry the command, so it is kept here under the shell's
    // id. An event without a command leaves an earlier one in place.
    session.backgroundShellCommands.set(event.shellId, event.command);
    context.log.info(`Stored command for shell ${event.shellId}`);
  }
  upsertBackgroundTask(context, session, { ...task, id, type: 'shell' });
}

export function processTaskNotification(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'task_notification'>,
): void {
  // This comes before the check of `skipTranscript`, so a notification that leaves no row still
  // ends the list item.
  removeBackgroundTaskById(context, session, event.taskId);
  if (!event.skipTranscript) {
    const report = pickDefined(event, [
      'status',
      'summary',
      'taskId',
      'originToolUseId',
      'outputFile',
      'usage',
    ]);
    // The `originToolUseId` in this row is what `processBackgrounded` looks for when a move is
    // reported late.
    appendEntry(context, session, {
      type: 'system',
      subtype: 'task_notification',
      ...report,
      ...newRowIds(session),
    });
  }
  context.persistSession(session);
}

export function processGoalStatus(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'goal_status'>,
): void {
  const ids = newRowIds(session);
  // The engine's `uuid` wins, and the new one fills in only where the event has none.
  const entry = buildGoalStatusEntry({ ...event, uuid: event.uuid ?? ids.uuid, sessionId: ids.session_id });
  if (!entry) return;
  appendEntry(context, session, entry);
  context.persistSession(session);
}
