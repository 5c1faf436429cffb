import { homedir } from 'node:os';
import { basename } from 'node:path';
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { describeSent } from '@ostral/action-cards-core/sent-text';
import { readBlockTable } from '@ostral/core/blocks/block-table';
import { folderLabel } from '@ostral/core/files/folder-label';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { truncate } from '@ostral/core/text/truncate';
import { parseAskUserQuestionInput } from '@ostral/core/tools/ask-user-question';
import { parseAskUserQuestionAnswers } from '@ostral/core/tools/ask-user-question-answers';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { toolCallsOf } from '@ostral/core/transcript/entry-blocks';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { INTERRUPTION_NOTICE } from '../sessions/transcript/interruption';

function entryText(entry: SessionEntry): string {
  if (entry.type !== 'system') return visibleSessionEntryText(entry);
  const { title, header, message, plan_text }: Record<string, unknown> = { ...entry };
  return [title, header, message, plan_text].filter((text) => typeof text === 'string').join('\n');
}

/** The folder tells files of one name apart, so it stands beside that. */
const shownFile = (name: string, path = '') => [name, folderLabel(path, homedir())];

type ToolCall = ReturnType<ReturnType<typeof toolCallsOf>>[number];

/** What an action card says now, beginning with its title. */
export function actionCardText(card: ActionCard): string {
  const { header, message } = describeSent(card, null);
  return [card.presentation.title, message, header].filter(Boolean).join('\n').normalize('NFC');
}

/** What stands on the card of a finished file or a question. That of a draft may no longer say what its call said. */
function shownTexts({ toolUse: { name, input }, result }: ToolCall): (string | undefined)[] {
  const work = parseWorkResultToolCall(name, input);
  if (work) {
    const { title, summary } = work;
    if (work.variant === 'link') return [work.url, title, summary];
    const path = work.originalPath ?? work.filePath;
    return [...shownFile(basename(path), path), title, summary];
  }

  const tool = parseQualifiedToolName(name)?.toolSlug ?? name;
  const { questions = [] } = parseAskUserQuestionInput(tool, input) ?? {};
  const answers = parseAskUserQuestionAnswers(toolResultText(result), questions);
  return questions.flatMap(({ header, question }, index) => [header, question, ...(answers[index] ?? [])]);
}

const TABLE_BLOCK = /^```(datatable|spreadsheet|chart)\n(.*?)\n```$/gms;

/** Tables and charts with the figures that they show: the JSON has 12500 for "$12,500". */
function withShownFigures(text: string): string {
  return text.replace(TABLE_BLOCK, (written, language: string, code: string) => {
    const table = readBlockTable(language, code);
    return table
      ? [[table.title], table.head, ...table.rows].map((row) => row.join(' ')).join('\n')
      : written;
  });
}

/**
 * All that is shown of a conversation, but for its drafts. The name of a file from a Mac may have "é" as two characters,
 * which are one here.
 */
export function conversationText(entries: readonly SessionEntry[]): string {
  const callsOf = toolCallsOf(entries);
  return entries
    .filter((entry) => entry.type !== 'user' || isUserMessage(entry))
    .flatMap((entry) => [
      withShownFigures(entryText(entry)),
      ...((entry.type === 'user' && entry.ostral?.attachments) || []).flatMap(({ name, originalPath }) =>
        shownFile(name, originalPath),
      ),
      ...callsOf(entry).flatMap(shownTexts),
    ])
    .filter(Boolean)
    .join('\n')
    .normalize('NFC');
}

/** What was asked before it is not unfinished work. */
const isStoppedHere = (entry: SessionEntry) =>
  isSystemSubtypeEntry(entry, 'ostral_notice') &&
  entry.level === INTERRUPTION_NOTICE.level &&
  entry.message === INTERRUPTION_NOTICE.message;

interface SaidText {
  isUser: boolean;
  /** Absent where the entry has no time. */
  saidAt?: string | number;
  text: string;
}

/** The newest `max` characters of the conversation, in the order in which they were said. Of a message that is cut, its start. */
export function extractConversation(entries: readonly SessionEntry[], max: number): SaidText[] {
  const said: SaidText[] = [];
  let room = max;
  for (const entry of entries.toReversed()) {
    if (room <= 0) break;
    const isStop = isStoppedHere(entry);
    const isUser = isStop || isUserMessage(entry);
    const whole = isStop ? '(stopped the agent)' : entryText(entry);
    const text = isUser || entry.type === 'assistant' ? truncate(whole, room) : '';
    if (text) said.push({ isUser, saidAt: entry.timestamp, text });
    room -= text.length;
  }
  return said.reverse();
}
