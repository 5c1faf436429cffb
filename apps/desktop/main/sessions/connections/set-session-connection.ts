import {
  CURRENT_SESSION_SCHEMA_VERSION,
  getSelectedSessionConnectionSlug,
} from '@ostral/core/sessions/session-binding';
import { getLlmConnection } from '@ostral/shared/config/llm-connections';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** A started session stays on its connection, unless that has been deleted. */
export function staysOnConnection({ connectionBinding }: SessionInstance): boolean {
  const slug = getSelectedSessionConnectionSlug(connectionBinding);
  return slug === undefined || getLlmConnection(slug) !== null;
}

/** Throws when the session has started on a connection that still exists, or the new one does not exist. */
export async function setSessionConnection(
  context: SessionContext,
  sessionId: string,
  slug: string,
): Promise<void> {
  const refusal = (message: string) => {
    context.log.warn(`setSessionConnection: ${message}`);
    return new Error(message);
  };
  const session = context.sessions.resolve(sessionId);
  if (!session) throw refusal(`Session ${sessionId} not found`);
  // A session that has not been opened yet holds no entries, however long its conversation is.
  await context.ensureMessagesLoaded(session);
  if (session.entries.length > 0 && staysOnConnection(session))
    throw refusal('Cannot change connection after session has started');
  if (!getLlmConnection(slug)) throw refusal(`LLM connection "${slug}" not found`);

  session.connectionBinding = { kind: 'preferred', slug };
  // An agent that runs on the one before is replaced at the next send.
  session.agentCredentialSnapshot = undefined;
  session.sessionSchemaVersion = CURRENT_SESSION_SCHEMA_VERSION;
  context.persistSession(session);
  await context.flushSession(session.id);
  context.log.info(`Set LLM connection for session ${session.id} to ${slug}`);
  context.events.sendUpdate(session, {
    kind: 'connection_binding',
    connectionBinding: session.connectionBinding,
  });
}
