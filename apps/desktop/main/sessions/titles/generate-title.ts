/*
 * Has an agent write a session's title and stores it, either in place of the initial title or anew
 * from the recent conversation. Both paths borrow an agent through `borrowTitleAgent` and give it
 * back in a `finally`. The model takes a while, so both compare the session's name again after its
 * answer and let a name that changed meanwhile stand. `generateTitle` tells of a failure only in
 * the log, while `refreshTitle` returns it to its caller.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { TitleResult } from '@ostral/core/sessions/session-command';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { failureMessage } from '../../ipc/failure-message';
import { mirrorSessionRuntimeTitle } from '../../session-runtime/local/metadata-mirror';
import { withAsyncOperation } from '../async-operation';
import { renameChat } from '../metadata/session-settings';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { lastAssistantText } from './description';
import { borrowTitleAgent } from './title-agent';

/**
 * Bounds the wait for the session's own agent, after which a temporary one is considered.
 */
const AGENT_WAIT_MS = 1000;
const RECENT_USER_MESSAGES = 3;

/** Replaces the title that was cut from the first message by one from the model. Never fails. */
export async function generateTitle(
  context: SessionContext,
  session: SessionInstance,
  userMessage: string,
): Promise<void> {
  const { log } = context;
  log.info(`[generateTitle] Starting for session ${session.id}`);
  // A name from the user wins, and a deleted session must not be written back.
  const wantsTitle = () =>
    session.name === session.initialTitle && context.sessions.get(session.id) === session;
  if (!wantsTitle()) return;

  // An agent that is still starting is worth a short wait, since it spares a temporary one. A
  // failed start is swallowed, because the checks below look only at `session.agent`.
  if (!session.agent && session.agentReady)
    await withDeadline(session.agentReady, AGENT_WAIT_MS).catch(() => undefined);
  // No temporary agent is started beside a working session. The initial title stays, and nothing
  // here tries again later.
  if (!session.agent && isSessionActive(session)) {
    return log.info(
      `[generateTitle] Deferring temporary title agent while session ${session.id} is processing`,
    );
  }
  const loan = await borrowTitleAgent(context, session);
  if (!loan) return log.warn(`[generateTitle] No agent and no connection for session ${session.id}`);
  try {
    const name = await loan.agent.generateTitle(userMessage);
    if (!name) return log.warn(`Title generation returned null for session ${session.id}`);
    // Asked again, because the user may have renamed or deleted the session while the model was
    // answering.
    if (!wantsTitle()) return;
    session.name = name;
    context.persistSession(session);
    await context.flushSession(session.id);
    // A rename can also arrive during the flush. Sending the update then would show the older
    // title over the newer name.
    if (session.name !== name) return;
    context.events.sendUpdate(session, { kind: 'metadata_basics', patch: { name } });
    void mirrorSessionRuntimeTitle(session, name);
    log.info(`Generated title for session ${session.id}`);
  } catch (error) {
    log.error(`Failed to generate title for session ${session.id}:`, error);
  } finally {
    loan.release();
  }
}

/** Asks the model for a title that fits what the conversation is about now. */
export async function refreshTitle(context: SessionContext, sessionId: string): Promise<TitleResult> {
  const { log } = context;
  const refuse = (error: string): TitleResult => {
    log.warn(`refreshTitle: ${error}`);
    return { success: false, error };
  };
  log.info(`refreshTitle called for session ${sessionId}`);
  const session = context.sessions.resolve(sessionId);
  if (!session) return refuse('Session not found');
  await context.ensureMessagesLoaded(session);

  // Blank texts are dropped before the slice, so they take no place: of five visible messages the
  // last three are used, oldest first.
  const userTexts = session.entries
    .filter(isUserMessage)
    .map(visibleSessionEntryText)
    .filter(Boolean)
    .slice(-RECENT_USER_MESSAGES);
  log.info(`refreshTitle: Found ${userTexts.length} user messages`);
  if (userTexts.length === 0) {
    log.warn('refreshTitle: No user messages found');
    return refuse('No user messages to generate title from');
  }

  // Read before the borrowing, which can take time too, so that a rename during it is noticed.
  const nameBefore = session.name;
  const loan = await borrowTitleAgent(context, session);
  if (!loan) return refuse('No agent available');
  return withAsyncOperation(context, session, async (): Promise<TitleResult> => {
    try {
      const title = await loan.agent.regenerateTitle(userTexts, lastAssistantText(session.entries));
      if (!title) return refuse('Failed to generate title');
      // A name that the user gave it meanwhile wins.
      if (session.name && session.name !== nameBefore) return { success: true, title: session.name };
      await renameChat(context, session.id, title);
      log.info(`Refreshed title for session ${session.id}`);
      return { success: true, title };
    } catch (error) {
      return refuse(failureMessage(error, '') || 'Unknown error');
    } finally {
      loan.release();
    }
  });
}
