import { hasOpenGoal } from '@ostral/core/sessions/goal-commands';
import {
  type BackgroundTaskReceipt,
  parseBackgroundTaskReceiptText,
} from '@ostral/core/transcript/background-task-receipt';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getTaskNotificationTaskId, isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields } from '@ostral/core/transcript/system-subtypes';
import { readTurns } from '@ostral/core/transcript/turns';

/** What a chat says of a turn that was stopped. */
export const INTERRUPTION_NOTICE: SystemEntryFields['ostral_notice'] = {
  message: 'Response interrupted',
  level: 'info',
  actions: [{ key: 'r', label: 'Retry', action: 'retry' }],
};

export function isUserStop(entry: SessionEntry): boolean {
  return isSystemSubtypeEntry(entry, 'ostral_notice') && entry.level === INTERRUPTION_NOTICE.level;
}

/** What it says of a command in the background whose outcome the agent will never report. */
export const TASK_CUT_SHORT_NOTICE = {
  ...INTERRUPTION_NOTICE,
  message: 'The work in the background was cut short',
  level: 'warning',
};

/** The background tasks that have not reported back. */
function findOpenTasks(entries: readonly SessionEntry[]): BackgroundTaskReceipt[] {
  const open = new Map<string, BackgroundTaskReceipt>();
  for (const entry of entries) {
    for (const block of blocksOf(entry)) {
      if (block.type !== 'tool_result') continue;
      const { content = '' } = block;
      const text =
        typeof content === 'string'
          ? content
          : content.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n');
      const receipt = parseBackgroundTaskReceiptText(text);
      if (receipt) open.set(receipt.id, receipt);
    }
    const reported = getTaskNotificationTaskId(entry);
    if (reported) open.delete(reported);
  }
  return [...open.values()];
}

/** For a transcript whose agent was at work, or had work in the background, as the application ended. It may have finished even so. */
export function withInterruption(
  entries: readonly SessionEntry[],
  ids: Pick<SessionEntry, 'uuid' | 'session_id'>,
): SessionEntry[] {
  const turn = readTurns(entries, true).at(-1);
  const openTasks = findOpenTasks(entries);
  // The agent goes on with a turn that it has answered once its sub-agents report back.
  const awaitsSubAgent = openTasks.some(({ source }) => source === 'agent_id');
  const isOver = turn?.answer && !hasOpenGoal(entries) && !awaitsSubAgent;
  if (!turn || turn.setback || (isOver && openTasks.length === 0)) return [...entries];
  const notice = isOver ? TASK_CUT_SHORT_NOTICE : { ...INTERRUPTION_NOTICE, level: 'warning' };
  return [...entries, { type: 'system', subtype: 'ostral_notice', ...notice, ...ids }];
}
