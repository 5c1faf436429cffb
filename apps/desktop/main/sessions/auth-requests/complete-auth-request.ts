import type { AuthRequestResult } from '@ostral/core/sessions/auth-request';
import { syncManagedIntegrationMutation } from '../connections/integration-changes';
import type { SessionContext } from '../session-context';

/** Ends a sign-in card. After a success the session can use the app at once, even within its running turn. */
export async function completeAuthRequest(
  context: SessionContext,
  sessionId: string,
  result: AuthRequestResult,
): Promise<void> {
  const { log } = context;
  const session = context.sessions.resolve(sessionId);
  if (!session) return log.warn(`Cannot complete auth request - session ${sessionId} not found`);
  const card = context.authRequests.completeAuthRequest(session, result);
  if (!card) return log.warn(`Cannot complete auth request - no pending elicitation for ${result.requestId}`);
  if (!result.success) return;

  await syncManagedIntegrationMutation(context, session.workspace.id, result.sourceSlug ?? card.sourceSlug, {
    eagerSessionId: session.id,
  });
  context.services.actionCardService
    ?.resolveAwaitingAuth(session.workspace.id)
    .catch((error: unknown) => log.warn('Failed to release action cards that waited for a sign-in:', error));
}
