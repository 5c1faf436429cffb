/*
 * Gives a session whose user messages include exactly one with visible text a first name, built
 * from the turn's text and badges, saves it, and then sends out the name.
 */
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { mirrorSessionRuntimeTitle } from '../../session-runtime/local/metadata-mirror';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { buildInitialSessionTitle } from './session-title';
import type { SessionTurnRequest } from './turn-request';

/** Names a session after its first message, until the end of the turn brings a generated title. */
export async function applySessionTurnInitialTitle(
  context: SessionContext,
  session: SessionInstance,
  turn: SessionTurnRequest,
): Promise<void> {
  const messages = session.entries.filter(isUserMessage);
  // Messages that show no text do not count. At none, or from the second visible one on, no update
  // is sent either.
  if (messages.filter((message) => visibleSessionEntryText(message)).length !== 1) return;
  if (!session.name) {
    const title = buildInitialSessionTitle(turn.runtimeText, turn.userBadges);
    session.name = title;
    session.initialTitle = title;
    session.pendingAiTitleMessage = turn.message;
    context.persistSession(session);
    await context.flushSession(session.id);
    // Not awaited, so the update below does not wait for it.
    void mirrorSessionRuntimeTitle(session, title);
  }
  // Also sent where the session already had a name, which stays.
  context.events.sendUpdate(session, { kind: 'metadata_basics', patch: { name: session.name } });
}
