import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import type { AuthRequestResult } from '@ostral/core/sessions/auth-request';
import { starterOf } from '@ostral/core/sessions/session-starter';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { syncManagedIntegrationMutation } from '../connections/integration-changes';
import { rememberEditedFiles } from '../metadata/edited-files';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** The same for all runs of an automation, or of the heartbeat: each would do the others' work again. */
function workOf({ sessions }: SessionContext, sessionId: string): string {
  const session = sessions.get(sessionId);
  return (session && starterOf(session)) ?? sessionId;
}

/**
 * The agent ended its turn to wait for the sign-in. A running turn is told when it has ended. The app's server chooses
 * the name on the card, so that does not enter what is said here in the user's name.
 */
async function resumeAfterSignIn(
  context: SessionContext,
  session: SessionInstance,
  slug: string,
): Promise<void> {
  if (session.isArchived) return;
  await rememberEditedFiles(session);
  const event = withoutSpecialTags(JSON.stringify({ type: 'app_connected', slug }, null, 2));
  const text = `<resolved_events>\n${event}\n</resolved_events>`;
  await context.sendMessage(session.id, `${displayNameForSlug(slug)} is connected.`, undefined, undefined, {
    internalCaller: true,
    modelContextBlocks: [createOstralContextBlock('resolved_events', text)],
    unattended: starterOf(session) !== undefined,
  });
}

/** Ends a sign-in card. After a success the session can use the app at once, even within its running turn. */
export async function completeAuthRequest(
  context: SessionContext,
  sessionId: string,
  result: AuthRequestResult,
): Promise<void> {
  const { log } = context;
  const session = context.sessions.resolve(sessionId);
  if (!session) return log.warn(`Cannot complete auth request - session ${sessionId} not found`);
  const wasPending = context.authRequests.isPending(session, result.requestId);
  const card = context.authRequests.completeAuthRequest(session, result);
  if (!card) return log.warn(`Cannot complete auth request - no pending elicitation for ${result.requestId}`);
  if (!result.success) return;

  // An agent that asked more than once is woken once, and of the runs that asked only this one goes on.
  const twins = context.authRequests
    .listPendingBySource(session.workspace.id, card.sourceSlug)
    .filter((twin) => workOf(context, twin.sessionId) === workOf(context, session.id));
  for (const { elicitationId: requestId } of twins)
    context.authRequests.completeAuthRequest(session, { ...result, requestId });
  await syncManagedIntegrationMutation(context, session.workspace.id, result.sourceSlug ?? card.sourceSlug, {
    eagerSessionId: session.id,
  });
  context.services.actionCardService
    ?.resolveAwaitingAuth(session.workspace.id)
    .catch((error: unknown) => log.warn('Failed to release action cards that waited for a sign-in:', error));
  // Who has written since then has gone on to something else.
  const { userWroteAt = 0 } = session;
  const isAwaited = wasPending && [card, ...twins].some(({ createdAt }) => createdAt > userWroteAt);
  if (isAwaited)
    void resumeAfterSignIn(context, session, card.sourceSlug).catch((error: unknown) =>
      log.warn(`Failed to resume session ${session.id} after a sign-in:`, error),
    );
}

/** For an app that was connected elsewhere: the button of each open card would add one more account. */
export async function completeAuthRequestsBySource(
  context: SessionContext,
  workspaceId: string,
  sourceSlug: string,
): Promise<void> {
  const cards = context.authRequests.listPendingBySource(workspaceId, sourceSlug);
  const latest = new Map(cards.map((card) => [workOf(context, card.sessionId), card]));
  for (const { sessionId, elicitationId: requestId } of latest.values())
    await completeAuthRequest(context, sessionId, { requestId, sourceSlug, success: true });
}
