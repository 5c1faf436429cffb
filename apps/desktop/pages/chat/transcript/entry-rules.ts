import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { AssistantEntry, SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';

export function blocksOf({ message: { content } }: UserEntry | AssistantEntry): ContentBlock[] {
  if (typeof content !== 'string') return content;
  return content ? [{ type: 'text', text: content }] : [];
}

/** False for context that the application added, and for the prompt of a sub-agent. */
export function isRealUser({ isSynthetic, ostral, parent_tool_use_id }: UserEntry): boolean {
  return !isSynthetic && !ostral?.internal && !parent_tool_use_id;
}

export function hasUserExtras({ ostral }: UserEntry): boolean {
  return Boolean(ostral?.attachments?.length || ostral?.badges?.length || ostral?.modelRouting);
}

export function isShownAssistantBlock(block: ContentBlock): boolean {
  if (block.type === 'text') return block.text.trim() !== '';
  return block.type === 'thinking' && trimmedText(block.thinking) !== undefined;
}

function isTopLevelMessage(entry: SessionEntry): entry is UserEntry | AssistantEntry {
  return entry.type !== 'system' && !entry.parent_tool_use_id;
}

/** A message that the agent is to answer, as opposed to the results of its tools. */
export function startsTurn(entry: SessionEntry): boolean {
  return (
    entry.type === 'user' &&
    isTopLevelMessage(entry) &&
    !blocksOf(entry).some(({ type }) => type === 'tool_result')
  );
}

/** The agent's last rows before each new message. The newest one counts once the agent has stopped. */
export function findTurnEnds(entries: readonly SessionEntry[], isRunning: boolean): Set<SessionEntry> {
  const messages = entries.filter(isTopLevelMessage);
  return new Set(
    messages.filter((entry, index) => {
      if (entry.type !== 'assistant') return false;
      const next = messages[index + 1];
      return entry.message.stop_reason === 'end_turn' || (next ? startsTurn(next) : !isRunning);
    }),
  );
}

/** Whether a running turn has nothing else to show for itself: no tool at work, and no closing words. */
export function isAwaitingModelOutput(entries: readonly SessionEntry[]): boolean {
  const turn = entries.slice(entries.findLastIndex(startsTurn) + 1).filter(isTopLevelMessage);
  const blocks = turn.flatMap(blocksOf);
  const answered = new Set(
    blocks.flatMap((block) => (block.type === 'tool_result' ? block.tool_use_id : [])),
  );
  if (blocks.some((block) => block.type === 'tool_use' && !answered.has(block.id))) return false;
  const last = turn.at(-1);
  return !(
    last?.type === 'assistant' &&
    last.message.stop_reason === 'end_turn' &&
    blocks.at(-1)?.type === 'text'
  );
}

/** The error that ended the newest turn. Any kind counts: the user may have mended its cause, such as a key. */
export function findRetryableErrorUuid(entries: readonly SessionEntry[]): string | undefined {
  const last = entries.findLast((entry) => entry.type !== 'system' || isOstralErrorEntry(entry));
  return last && isOstralErrorEntry(last) ? last.uuid : undefined;
}
