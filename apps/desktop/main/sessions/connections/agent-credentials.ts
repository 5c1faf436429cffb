import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { markConnectionAuthFailed } from '../../llm/auth-failed';
import type { CredentialOptions } from '../../session-runtime/auth/connection-env';
import { reinitializeAuth as reinitializeProcessAuth } from '../../session-runtime/auth/reinitialize-auth';
import { shouldRefreshAgentCredentialsForSend } from '../../session-runtime/launch/credential-snapshot';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { abandonTurn } from '../turn/abandon-turn';
import { dropAgent } from '../turn/drop-agent';

/** A chat that has not begun is on the default connection. */
export function sessionsOn({ sessions }: SessionContext, connectionSlug: string): SessionInstance[] {
  const defaultSlug = getDefaultLlmConnection();
  return sessions
    .list()
    .filter(
      ({ connectionBinding }) =>
        (getSelectedSessionConnectionSlug(connectionBinding) ?? defaultSlug) === connectionSlug,
    );
}

/** A missing snapshot counts as stale, so an agent that stays for its running turn is replaced before the next. */
export function forgetLaunchState(session: SessionInstance): void {
  session.envOverrides = undefined;
  session.agentCredentialSnapshot = undefined;
  session.lastAdditionalServers = undefined;
}

async function destroyAgentAtLogout(context: SessionContext, session: SessionInstance): Promise<void> {
  const { log } = context;
  log.info(`[Auth] Destroying agent for session ${session.id} (logout)`);
  try {
    if (isSessionActive(session)) await abandonTurn(context, session);
  } catch (error) {
    log.warn(`[Auth] Failed to abort the agent of session ${session.id}:`, error);
    recordError(error, { 'error.type': 'agent_abort_on_logout' });
  }
  dropAgent(session);
  context.stopGoalConvergenceWatch(session.id);
  // The engine's session id stays: it is the only link to the conversation, and holds no credential.
  forgetLaunchState(session);
  context.persistSession(session);
}

/** Ends every agent that runs on the signed-in user's token. */
export async function destroyManagedAgents(context: SessionContext): Promise<void> {
  context.spareAgent.clear();
  const managed = getLlmConnections().filter(({ authType }) => authType === 'managed');
  const sessions = managed.flatMap(({ slug }) => sessionsOn(context, slug));
  const launched = sessions.filter(({ agent }) => agent);
  await Promise.all(launched.map((session) => destroyAgentAtLogout(context, session)));
  // A session whose agent has gone may still have its tabs.
  for (const { id } of sessions)
    context.services.chromeBroker
      ?.invalidateSessionChrome(id, 'logout')
      .catch((error: unknown) =>
        context.log.warn(`[chrome] Failed to end the lease of session ${id}:`, error),
      );
}

/** The server sets carry the previous user's token. */
export function invalidateUserScopedCaches(context: SessionContext): void {
  for (const session of context.sessions.values()) session.lastAdditionalServers = undefined;
  context.log.info('[Auth] Cleared user-scoped caches');
}

export function invalidateAgentsForConnection(
  context: SessionContext,
  connectionSlug: string,
  reason = 'llm_connection_changed',
  { sparesWork = false } = {},
): void {
  for (const session of sessionsOn(context, connectionSlug)) {
    if (sparesWork && !isSessionActive(session) && session.agent?.holdsWork) continue;
    forgetLaunchState(session);
    if (!session.agent) continue;
    if (isSessionActive(session)) {
      context.log.info(`[Auth] Deferring agent credential refresh for session ${session.id} (${reason})`);
    } else {
      context.log.info(`[Auth] Recreating idle agent for session ${session.id} (${reason})`);
      dropAgent(session);
    }
  }
}

/** For an agent whose engine holds work that would end with it. That engine can renew a token that is refused. */
const UNTIL_EXPIRY = { minValidityMs: 0, opaqueCredentialTtlMs: Number.POSITIVE_INFINITY };

/** True when the agent was dropped, and the next launch has to force a credential refresh. */
export function refreshIdleAgentCredentialsBeforeSend(
  context: SessionContext,
  session: SessionInstance,
): boolean {
  if (!session.agent || isSessionActive(session)) return false;
  const validity = session.agent.holdsWork ? UNTIL_EXPIRY : undefined;
  if (!shouldRefreshAgentCredentialsForSend(session.agentCredentialSnapshot, validity)) return false;
  context.log.info(
    `[Auth] Recreating agent for ${session.id} before send because credential snapshot is stale`,
  );
  dropAgent(session);
  forgetLaunchState(session);
  return true;
}

export function reinitializeAuth(
  { services, log }: SessionContext,
  connectionSlug?: string,
  options?: CredentialOptions,
): Promise<string | undefined> {
  return reinitializeProcessAuth(
    connectionSlug,
    { authProvider: services.authProvider, proxyUrl: services.proxyUrl, log },
    options,
  );
}

/**
 * An interruption forces a refresh. The next one, before any turn completes, marks the connection as failed, unless the token
 * can still be refreshed: then there was no line, and nobody has refused anything.
 */
export function handleConnectionAuthInterrupted(context: SessionContext, connectionSlug: string): void {
  const { log, connectionAuthRecoveryAttempts } = context;
  if (connectionAuthRecoveryAttempts.has(connectionSlug)) {
    log.warn(
      `[Auth] Connection ${connectionSlug} failed again after credential refresh; marking auth failed`,
    );
    markConnectionAuthFailed(connectionSlug);
    return;
  }
  log.info(`[Auth] Refreshing credentials after Claude Max interruption for connection ${connectionSlug}`);
  // The engines of other chats renew their token themselves.
  const invalidate = (reason: string) =>
    invalidateAgentsForConnection(context, connectionSlug, reason, { sparesWork: true });
  invalidate('claude_max_auth_interrupted');
  reinitializeAuth(context, connectionSlug, { forceRefresh: true })
    .then(async (token) => {
      // One that was refused is gone by now.
      const stored = await getCredentialManager().getLlmOAuth(connectionSlug);
      if (token || !stored?.refreshToken) connectionAuthRecoveryAttempts.add(connectionSlug);
      invalidate('claude_max_auth_refreshed');
    })
    .catch((error: unknown) =>
      log.warn(`[Auth] Failed to refresh credentials for ${connectionSlug}: ${toErrorMessage(error)}`),
    );
}
