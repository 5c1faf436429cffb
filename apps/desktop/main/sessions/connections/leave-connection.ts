import { saveBasics } from '../metadata/session-changes';
import type { SessionContext } from '../session-context';
import { invalidateAgentsForConnection, sessionsOn } from './agent-credentials';

/** Before it is deleted. Its chats go on with the default connection, which may not have their models. */
export function leaveConnection(context: SessionContext, connectionSlug: string): void {
  const left = sessionsOn(context, connectionSlug);
  invalidateAgentsForConnection(context, connectionSlug, 'llm_connection_delete');
  for (const session of left) {
    session.connectionBinding = { kind: 'inherited' };
    session.model = undefined;
    session.advisorModel = undefined;
    context.events.sendUpdate(session, {
      kind: 'connection_binding',
      connectionBinding: session.connectionBinding,
    });
    saveBasics(context, session, { model: null, advisorModel: null });
  }
}
