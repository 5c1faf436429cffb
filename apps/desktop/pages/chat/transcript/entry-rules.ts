import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { ContentBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { isTopLevelMessage, readTurns, type Turn } from '@ostral/core/transcript/turns';

export function hasUserExtras({ ostral }: UserEntry): boolean {
  return Boolean(ostral?.attachments?.length || ostral?.badges?.length || ostral?.modelRouting);
}

export function isShownAssistantBlock(block: ContentBlock): boolean {
  if (block.type === 'text') return block.text.trim() !== '';
  return block.type === 'thinking' && trimmedText(block.thinking) !== undefined;
}

/** The last message of each turn that is over. */
export function findTurnEnds(turns: readonly Turn[], isRunning: boolean): Set<SessionEntry> {
  const ended = isRunning ? turns.slice(0, -1) : turns;
  return new Set(ended.flatMap(({ rows }) => rows.findLast(isTopLevelMessage) ?? []));
}

/** The rows whose calls may be at work. The agent hears messages that steer it only once those before them have ended. */
export function findRunningRows(turns: readonly Turn[]): SessionEntry[] {
  const isHeard = ({ rows }: Turn) =>
    rows.some((entry) => entry.type === 'assistant' && isTopLevelMessage(entry));
  const open = turns.slice(Math.max(turns.findLastIndex(isHeard), 0));
  const isSteered = open.slice(0, -1).every(({ answer, setback }) => !answer && !setback);
  return (isSteered ? open : turns.slice(-1)).flatMap(({ rows }) => rows);
}

/** The agent's own calls that have no result yet. */
function findOpenCalls(rows: readonly SessionEntry[]): ToolUseBlock[] {
  const blocks = rows.filter(isTopLevelMessage).flatMap(blocksOf);
  const answered = new Set(
    blocks.flatMap((block) => (block.type === 'tool_result' ? block.tool_use_id : [])),
  );
  return blocks.filter((block) => block.type === 'tool_use').filter(({ id }) => !answered.has(id));
}

/** Whether a running turn has nothing else to show for itself: no tool at work, and no closing words. */
export function isAwaitingModelOutput(turn: Turn | undefined): boolean {
  return !turn?.answer && findOpenCalls(turn?.rows ?? []).length === 0;
}

/** Whether a running agent waits for a command or a sub-agent. No other work can go on in the background. */
export function isWaitingForTask(entries: readonly SessionEntry[]): boolean {
  const openCalls = findOpenCalls(findRunningRows(readTurns(entries, true)));
  return openCalls.some(({ name }) => ['Bash', 'Task', 'Agent'].includes(name));
}
