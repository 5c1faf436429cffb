import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import { isBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import type { ToolResultBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getTaskNotificationTaskId } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';

function isReceipt({ content = '' }: ToolResultBlock): boolean {
  const texts =
    typeof content === 'string'
      ? [content]
      : content.flatMap((block) => (block.type === 'text' ? block.text : []));
  return texts.some(isBackgroundTaskReceiptText);
}

function without(tasks: BackgroundTask[], hasEnded: (task: BackgroundTask) => boolean): BackgroundTask[] {
  return tasks.some(hasEnded) ? tasks.filter((task) => !hasEnded(task)) : tasks;
}

/**
 * Takes out what an entry says has ended. The main process names a task once it runs: a call may still wait for the user's
 * permission. Answers the same list when nothing changes.
 */
export function withoutEndedTasks(tasks: BackgroundTask[], entry: SessionEntry): BackgroundTask[] {
  if (entry.type === 'user') {
    // A receipt only says that the call now runs in the background.
    const ended = blocksOf(entry).flatMap((block) =>
      block.type === 'tool_result' && !isReceipt(block) ? block.tool_use_id : [],
    );
    return without(tasks, ({ sourceCallId }) => ended.includes(sourceCallId));
  }
  const taskId = getTaskNotificationTaskId(entry);
  return without(tasks, (task) => task.id === taskId);
}

export function upsertBackgroundTask(tasks: BackgroundTask[], task: BackgroundTask): BackgroundTask[] {
  const index = tasks.findIndex(({ sourceCallId }) => sourceCallId === task.sourceCallId);
  return index < 0 ? [...tasks, task] : tasks.with(index, { ...tasks[index], ...task });
}
