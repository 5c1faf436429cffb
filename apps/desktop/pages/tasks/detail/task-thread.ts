import { type AskedQuestion, parseAskUserQuestionInput } from '@ostral/core/tools/ask-user-question';
import { parseAskUserQuestionAnswers } from '@ostral/core/tools/ask-user-question-answers';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { blocksOf, toolCallsOf } from '@ostral/core/transcript/entry-blocks';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isUserMessage, readTurns } from '@ostral/core/transcript/turns';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import type { SentCardEntry } from '../../chat/system/sent-text-details';

export interface Bubble {
  key: string;
  text: string;
}

function textOf(entry: SessionEntry, separator: string): string {
  const texts = blocksOf(entry).flatMap((block) => (block.type === 'text' ? block.text : []));
  return texts.join(separator).trim();
}

/** The engine's own notes and the goal commands are not the user's words. */
const HIDDEN_TEXT =
  /^(\[Request interrupted|<(command-|local-command-|system-reminder|task-notification)|\/goal\b)/;

function userBubbles(entries: readonly SessionEntry[]): Bubble[] {
  return entries.flatMap((entry) => {
    const text = isUserMessage(entry) ? textOf(entry, '\n\n') : '';
    return text && !HIDDEN_TEXT.test(text) ? { key: entry.uuid, text } : [];
  });
}

/** The agent's last reply, the user's message that led to it, and those that came after it. */
export function readLatestExchange(entries: readonly SessionEntry[]) {
  const index = entries.findLastIndex((entry) => entry.type === 'assistant' && !entry.parent_tool_use_id);
  const last = entries[index];
  if (!last) return { above: [], reply: undefined, below: [] };
  return {
    above: userBubbles(entries.slice(0, index)).slice(-1),
    reply: textOf(last, '\n'),
    below: userBubbles(entries.slice(index + 1)),
  };
}

/** Why the latest turn ended, if it failed or was stopped. A later message or reply puts that in the past. */
export function latestSetback(entries: readonly SessionEntry[]) {
  return readTurns(entries).at(-1)?.setback;
}

/** What the agent presented as finished work; a file or link presented twice shows once. */
export function collectWorkResults(entries: readonly SessionEntry[]) {
  const callsOf = toolCallsOf(entries);
  const results = entries.flatMap((entry) =>
    callsOf(entry).flatMap(({ toolUse, result }) => {
      const artifact = result?.is_error ? null : parseWorkResultToolCall(toolUse.name, toolUse.input);
      return artifact ? { artifact, writtenAt: entry.timestamp } : [];
    }),
  );
  const keyOf = ({ artifact }: (typeof results)[number]) =>
    artifact.variant === 'link' ? artifact.url : artifact.filePath;
  return [...new Map(results.map((one) => [keyOf(one), one]))];
}

export type ResolvedItem = { key: string } & (
  | { questions: AskedQuestion[]; answers: string[][] }
  | { sent: SentCardEntry }
);

/** The questions answered and the cards sent since the user last wrote. */
export function collectResolvedAttentionItems(allEntries: readonly SessionEntry[]): ResolvedItem[] {
  const entries = allEntries.slice(allEntries.findLastIndex((entry) => userBubbles([entry]).length > 0) + 1);
  const callsOf = toolCallsOf(entries);
  return entries.flatMap((entry): ResolvedItem[] => {
    if (isSystemSubtypeEntry(entry, 'action_card_resolution'))
      return entry.resolution === 'executed' ? [{ key: entry.uuid, sent: entry }] : [];
    return callsOf(entry).flatMap(({ toolUse: { id, name, input }, result }) => {
      const { questions = [] } =
        parseAskUserQuestionInput(parseQualifiedToolName(name)?.toolSlug ?? name, input) ?? {};
      const answers = parseAskUserQuestionAnswers(toolResultText(result), questions);
      return answers.flat().length > 0 ? { key: id, questions, answers } : [];
    });
  });
}
