import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { isTopLevelMessage, type Turn } from '@ostral/core/transcript/turns';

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

/** Whether a running turn has nothing else to show for itself: no tool at work, and no closing words. */
export function isAwaitingModelOutput(turn: Turn | undefined): boolean {
  const blocks = turn?.rows.filter(isTopLevelMessage).flatMap(blocksOf) ?? [];
  const answered = new Set(
    blocks.flatMap((block) => (block.type === 'tool_result' ? block.tool_use_id : [])),
  );
  return !turn?.answer && !blocks.some((block) => block.type === 'tool_use' && !answered.has(block.id));
}
