import type { DescriptionResult } from '@ostral/core/sessions/session-command';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { starterOf } from '@ostral/core/sessions/session-starter';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { findLastAnswer } from '@ostral/core/transcript/turns';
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

/** Keeps the session's subtitle a copy of the latest assistant text, so that lists need no transcript. */
export function refreshDescriptionFromEntries(context: SessionContext, session: SessionInstance): void {
  // The clean-up of runs takes one that has a description for a result, and not one that failed halfway.
  if (starterOf(session) && !findLastAnswer(session.entries)) return;
  const text = lastAssistantText(session.entries);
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
