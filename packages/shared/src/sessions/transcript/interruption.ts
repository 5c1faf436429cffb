import { hasOpenGoal } from '@ostral/core/sessions/goal-commands';
import { parseBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getTaskNotificationTaskId } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields } from '@ostral/core/transcript/system-subtypes';
import { readTurns } from '@ostral/core/transcript/turns';

/** What a chat says of a turn that was stopped. */
export const INTERRUPTION_NOTICE: SystemEntryFields['ostral_notice'] = {
  message: 'Response interrupted',
  level: 'info',
  actions: [{ key: 'r', label: 'Retry', action: 'retry' }],
};

/** The agent goes on with a turn that it has answered once its sub-agents report back. */
function awaitsSubAgent(entries: readonly SessionEntry[]): boolean {
  const atWork = new Set<string>();
  for (const entry of entries) {
    for (const block of blocksOf(entry)) {
      if (block.type !== 'tool_result') continue;
      const { content = '' } = block;
      const text =
        typeof content === 'string'
          ? content
          : content.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n');
      const receipt = parseBackgroundTaskReceiptText(text);
      if (receipt?.source === 'agent_id') atWork.add(receipt.id);
    }
    const reported = getTaskNotificationTaskId(entry);
    if (reported) atWork.delete(reported);
  }
  return atWork.size > 0;
}

/** For a transcript whose last turn was under way as the application ended. The agent may have finished it even so. */
export function withInterruption(
  entries: readonly SessionEntry[],
  ids: Pick<SessionEntry, 'uuid' | 'session_id'>,
): SessionEntry[] {
  const turn = readTurns(entries, true).at(-1);
  const isOver = turn?.answer && !hasOpenGoal(entries) && !awaitsSubAgent(entries);
  if (!turn || turn.setback || isOver) return [...entries];
  const notice = { ...INTERRUPTION_NOTICE, level: 'warning' };
  return [...entries, { type: 'system', subtype: 'ostral_notice', ...notice, ...ids }];
}
