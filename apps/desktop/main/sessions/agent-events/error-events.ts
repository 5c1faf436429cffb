/*
 * Turns a failure of the agent into an error row, a saved session and an analytics event, in that
 * order. A typed error first updates the state of the session's connection. The caller runs
 * keepShownRows before either kind is processed, so the rows of the turn are dealt with before the
 * error is added.
 */
import type { ErrorCode, TypedError } from '@ostral/core/agent/typed-error';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { isTopLevelMessage, isUserMessage } from '@ostral/core/transcript/turns';
import { markConnectionAuthFailed } from '../../llm/auth-failed';
import { forgetLaunchState, handleConnectionAuthInterrupted } from '../connections/agent-credentials';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { emitOstralError } from '../turn/transcript-rows';
import { keepStreamedText } from './text-events';

const REFUSED_CREDENTIAL_CODES: readonly ErrorCode[] = ['invalid_api_key', 'expired_oauth_token'];
const ENGINE_SESSION_MISSING = 'No conversation found with session ID';
const HISTORY_MISSING_MESSAGE =
  'The history of this chat is missing or damaged, so it cannot be continued. Start a new chat.';

/** Only a turn's first failure is counted. */
function failTurnTracker(session: SessionInstance, name: string, message: string): void {
  // The tracker sends an error's name as its code, so the name is set on a new Error:
  // 'expired_oauth_token' is then reported as such and not as 'Error'.
  session.turnTracker?.failTurn(Object.assign(new Error(message), { name }), false);
  session.turnTracker = undefined;
}

function markConnection(
  context: SessionContext,
  session: SessionInstance,
  { code, message }: TypedError,
): void {
  const slug = getSelectedSessionConnectionSlug(session.connectionBinding);
  if (!slug) return;
  // Tested first, because the message of an interrupted login could also match the pattern below
  // and mark the connection as refused.
  if (code === 'claude_max_auth_interrupted') handleConnectionAuthInterrupted(context, slug);
  else if (
    REFUSED_CREDENTIAL_CODES.includes(code) ||
    /authentication|invalid or expired token/i.test(message)
  ) {
    markConnectionAuthFailed(slug);
    // The engine keeps the refused credential, so only a new agent can do better at the next message.
    forgetLaunchState(session);
  }
}

/**
 * What a chat has shown stays. An engine that has ended writes no more of its turn down, so the application keeps the rows
 * after `turnStart`, which the engine's transcript may lack.
 */
export function keepShownRows(context: SessionContext, session: SessionInstance, turnStart: string): void {
  // The comparison with false is deliberate: without an agent the value is undefined, and nothing
  // is marked then either.
  if (session.agent?.isEngineAlive !== false) return;
  // Comes before the marking, so that any row it adds is covered as well.
  keepStreamedText(context, session);
  // With turnStart at index 4, rows from 5 on qualify. If it is not found the index is -1, and the
  // whole transcript is considered.
  const start = session.entries.findLastIndex(({ uuid }) => uuid === turnStart);
  session.entries = session.entries.map((entry, index) =>
    index > start && isTopLevelMessage(entry) && !isUserMessage(entry) ? { ...entry, isKept: true } : entry,
  );
}

export function processError(context: SessionContext, session: SessionInstance, message: string): void {
  // Only the chat gets the replacement text. The tracker below receives the engine's own message.
  const shown = message.includes(ENGINE_SESSION_MISSING) ? HISTORY_MISSING_MESSAGE : message;
  emitOstralError(context, session, { message: shown });
  context.persistSession(session);
  failTurnTracker(session, 'ostral_error', message);
}

/**
 * An empty message is shown as 'An error occurred' but reaches the tracker unchanged. Empty lists
 * of actions or details become undefined, so the row carries neither.
 */
export function processTypedError(
  context: SessionContext,
  session: SessionInstance,
  error: TypedError,
): void {
  const { code, title, message, actions, details } = error;
  context.log.info('typed_error:', JSON.stringify(error, null, 2));
  markConnection(context, session, error);
  emitOstralError(context, session, {
    message: message || 'An error occurred',
    errorCode: code,
    errorTitle: title,
    actions: actions.length > 0 ? actions : undefined,
    details: details?.length ? details : undefined,
  });
  context.persistSession(session);
  failTurnTracker(session, code, message);
}
