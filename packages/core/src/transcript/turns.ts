import { visibleSessionEntryText } from '../sessions/session-preview';
import { blocksOf } from './entry-blocks';
import { isOstralErrorEntry, isSystemSubtypeEntry, isTaskNotificationEntry } from './entry-predicates';
import type { AssistantEntry, SessionEntry, SystemEntry, UserEntry } from './session-entry';
import { SYSTEM_SUBTYPE_META } from './system-subtypes';

/** The application's word that the agent was stopped or has failed. */
type Setback = SystemEntry<'ostral_error'> | SystemEntry<'ostral_notice'>;

/** The agent's work on one message, or on the events that woke it. */
export interface Turn {
  /** Absent when the agent was woken. */
  message?: UserEntry;
  /** What happened since the agent was last given something to do, and is told of now. */
  events: SystemEntry[];
  /** From the message, or the agent's first sign of life, up to the next turn. */
  rows: SessionEntry[];
  /** The agent's closing words, unless it has gone on since. */
  answer?: AssistantEntry;
  /** Why there is no answer, or no whole one. */
  setback?: Setback;
}

/** A row of the conversation itself, as opposed to a sub-agent's. */
export function isTopLevelMessage(entry: SessionEntry): entry is UserEntry | AssistantEntry {
  return entry.type !== 'system' && !entry.parent_tool_use_id;
}

/** A message for the agent to answer, from the user or the application, as opposed to the results of its tools. */
function startsTurn(entry: SessionEntry): entry is UserEntry {
  return (
    entry.type === 'user' &&
    isTopLevelMessage(entry) &&
    !blocksOf(entry).some(({ type }) => type === 'tool_result')
  );
}

/** False for context that the application added, and for the prompt of a sub-agent. */
export function isFromUser({ isSynthetic, ostral, parent_tool_use_id }: UserEntry): boolean {
  return !isSynthetic && !ostral?.internal && !parent_tool_use_id;
}

/** A message of the user's own, with or without text. */
export function isUserMessage(entry: SessionEntry): entry is UserEntry {
  return startsTurn(entry) && isFromUser(entry);
}

/** Closing words of the agent. The conversation can be forked there, and nowhere else. */
export function isFinalAnswer(entry: SessionEntry): entry is AssistantEntry {
  if (entry.type !== 'assistant' || !isTopLevelMessage(entry)) return false;
  const reason = entry.message?.stop_reason;
  return Boolean(reason) && reason !== 'tool_use' && visibleSessionEntryText(entry) !== '';
}

export function findLastAnswer(entries: readonly SessionEntry[]): AssistantEntry | undefined {
  return entries.findLast(isFinalAnswer);
}

/** Whether the application tells the agent of a row. */
function isToldToAgent(entry: SessionEntry): entry is SystemEntry {
  return entry.type === 'system' && Boolean(SYSTEM_SUBTYPE_META[entry.subtype]?.feedToModel);
}

/** The engine itself tells the agent of its background tasks. */
function isEvent(entry: SessionEntry): entry is SystemEntry {
  return isToldToAgent(entry) || isTaskNotificationEntry(entry);
}

export function isSetback(entry: SessionEntry): entry is Setback {
  return (
    isOstralErrorEntry(entry) ||
    (isSystemSubtypeEntry(entry, 'ostral_notice') &&
      Boolean(entry.actions?.some(({ action }) => action === 'retry')))
  );
}

/** Whether a row can only come from a turn after one that is over. */
function followsOn(entry: SessionEntry, { answer }: Turn): boolean {
  if (entry.type !== 'assistant') return isSetback(entry);
  // The engine writes one row for each block of a message.
  return isTopLevelMessage(entry) && entry.message?.id !== answer?.message.id;
}

/** The newest turn, if it was to answer something and ended without an answer. */
export function findRetryableTurn(entries: readonly SessionEntry[]): Turn | undefined {
  const turn = readTurns(entries).at(-1);
  const hasCause = turn?.message || turn?.events.length;
  return turn?.setback && !turn.answer && hasCause ? turn : undefined;
}

/** `isRunning` tells that the agent is at work, which may not show in the entries yet. */
export function readTurns(entries: readonly SessionEntry[], isRunning = false): Turn[] {
  const turns: Turn[] = [];
  let untold: SystemEntry[] = [];
  const begin = (message?: UserEntry) => {
    turns.push({ message, events: untold, rows: [] });
    untold = [];
  };
  const isWakeDue = () => {
    const turn = turns.at(-1);
    return untold.length > 0 && (!turn || Boolean(turn.answer || turn.setback));
  };

  for (const entry of entries) {
    const previous = turns.at(-1);
    if (startsTurn(entry)) begin(entry);
    else if (!previous || (isWakeDue() && followsOn(entry, previous))) begin();
    const turn = turns.at(-1);
    if (!turn) continue;
    turn.rows.push(entry);
    if (isEvent(entry)) untold.push(entry);
    else if (isSetback(entry)) turn.setback = entry;
    else if (entry.type === 'assistant' && isTopLevelMessage(entry)) {
      turn.answer = isFinalAnswer(entry) ? entry : undefined;
      turn.setback = undefined;
    }
  }
  if (isRunning && isWakeDue()) begin();
  return turns;
}
