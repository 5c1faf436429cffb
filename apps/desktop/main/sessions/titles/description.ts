import type { DescriptionResult } from '@ostral/core/sessions/session-command';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { starterOf } from '@ostral/core/sessions/session-starter';
import type { SessionEntry, SystemEntry } from '@ostral/core/transcript/session-entry';
import { isWakesAgentSubtype } from '@ostral/core/transcript/system-subtypes';
import { readTurns } from '@ostral/core/transcript/turns';
import { saveBasics } from '../metadata/session-changes';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

const LAST_ASSISTANT_TEXT_MAX = 4000;

/** Empty when the agent has said nothing yet. */
export function lastAssistantText(entries: readonly SessionEntry[]): string {
  const entry = entries.findLast(
    (candidate) => candidate.type === 'assistant' && visibleSessionEntryText(candidate) !== '',
  );
  return entry ? visibleSessionEntryText(entry) : '';
}

/**
 * What an unattended run has found out, by which the next run and the list of runs know it. A failure halfway is no result,
 * nor is what the agent says once the user has sent a draft, or nobody has replied to it.
 */
function runResult(entries: readonly SessionEntry[]): string {
  const isOfCard = (event: SystemEntry) => isWakesAgentSubtype(event.subtype);
  const turn = readTurns(entries).findLast(({ answer, events }) => answer && !events.some(isOfCard));
  return turn?.answer ? visibleSessionEntryText(turn.answer) : '';
}

/** Keeps the session's subtitle a copy of the latest assistant text, so that lists need no transcript. */
export function refreshDescriptionFromEntries(context: SessionContext, session: SessionInstance): void {
  const text = starterOf(session) ? runResult(session.entries) : lastAssistantText(session.entries);
  const description =
    text.length > LAST_ASSISTANT_TEXT_MAX
      ? `${text.slice(0, LAST_ASSISTANT_TEXT_MAX - 1).toWellFormed()}…`
      : text;
  if (!description || description === session.description) return;
  const patch = { description, lastDescriptionAt: Date.now() };
  Object.assign(session, patch);
  saveBasics(context, session, patch);
}

export async function refreshDescription(
  context: SessionContext,
  sessionId: string,
): Promise<DescriptionResult> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return { success: false, error: 'Session not found' };
  await context.ensureMessagesLoaded(session);
  refreshDescriptionFromEntries(context, session);
  return { success: true, description: session.description };
}
