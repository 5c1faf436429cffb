import { isRecord } from '@ostral/core/json/is-record';
import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import { isBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import { getTaskNotificationTaskId } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';

/** Rows come from the engine unchecked, so their content may have any shape. */
function blocksOf(content: unknown, type: string): Record<string, unknown>[] {
  return Array.isArray(content) ? content.filter(isRecord).filter((block) => block.type === type) : [];
}

function isReceipt(content: unknown): boolean {
  const texts = [content, ...blocksOf(content, 'text').map((block) => block.text)];
  return texts.some((text) => typeof text === 'string' && isBackgroundTaskReceiptText(text));
}

function startedTasks(content: unknown): BackgroundTask[] {
  return blocksOf(content, 'tool_use').flatMap(({ id, name, input }) => {
    if (typeof id !== 'string' || !isRecord(input) || input.run_in_background !== true) return [];
    const type = name === 'Bash' ? 'shell' : 'agent';
    return { id, sourceCallId: id, toolUseId: id, type, startTime: Date.now(), elapsedSeconds: 0 };
  });
}

function without(tasks: BackgroundTask[], hasEnded: (task: BackgroundTask) => boolean): BackgroundTask[] {
  return tasks.some(hasEnded) ? tasks.filter((task) => !hasEnded(task)) : tasks;
}

/**
 * Shows a background call as a task at once; the main process's record, with the real id, merges into it later.
 * Answers the same list when nothing changes.
 */
export function trackBackgroundTasks(tasks: BackgroundTask[], entry: SessionEntry): BackgroundTask[] {
  if (entry.type === 'assistant') {
    const added = startedTasks(entry.message.content).filter(
      ({ id }) => !tasks.some((task) => task.sourceCallId === id),
    );
    return added.length > 0 ? [...tasks, ...added] : tasks;
  }
  if (entry.type === 'user') {
    // A receipt only says that the call now runs in the background.
    const results = blocksOf(entry.message.content, 'tool_result');
    return without(tasks, (task) =>
      results.some((result) => result.tool_use_id === task.sourceCallId && !isReceipt(result.content)),
    );
  }
  const taskId = getTaskNotificationTaskId(entry);
  return without(tasks, (task) => task.id === taskId);
}

export function upsertBackgroundTask(tasks: BackgroundTask[], task: BackgroundTask): BackgroundTask[] {
  const index = tasks.findIndex(({ sourceCallId }) => sourceCallId === task.sourceCallId);
  return index < 0 ? [...tasks, task] : tasks.with(index, { ...tasks[index], ...task });
}
