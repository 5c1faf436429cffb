import { APIError } from '@anthropic-ai/sdk';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { resolveSessionConnection } from '@ostral/shared/agent/backend-factory';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { ANTHROPIC_OAUTH_BETA, createAnthropicClient } from '@ostral/shared/llm/anthropic-client';
import { isConnectionAuthFailed, markConnectionAuthFailed } from '../../llm/auth-failed';
import { findAuthError } from '../../llm/connection-status';
import type { CredentialOptions } from '../../session-runtime/auth/connection-env';
import { resolveSessionEnvOverrides } from '../../session-runtime/launch/env-overrides';
import type { SessionContext } from '../session-context';

/** By connection. */
export type ConnectionAnswers = Map<string, Promise<boolean>>;

const ANSWER_WAIT_MS = 5000;
const REFUSED = 401;
const BAD_GATEWAY = 502;

/** Asks for the list of models, which costs nothing, where an engine's messages would go and with its credential. */
async function askProvider(
  { services: { authProvider, proxyUrl }, log }: SessionContext,
  connection: LlmConnection,
  options?: CredentialOptions,
): Promise<{ status?: number }> {
  try {
    const { envOverrides: env, managedAuthResult } = await resolveSessionEnvOverrides(
      connection,
      { authProvider, proxyUrl, log },
      options,
    );
    // Nobody has refused anything.
    if (managedAuthResult?.type === 'refresh_failed') return {};
    const { ANTHROPIC_API_KEY: key, ANTHROPIC_AUTH_TOKEN: token, CLAUDE_CODE_OAUTH_TOKEN: oauthToken } = env;
    const secret = key || token || oauthToken;
    if (!secret) {
      // A token that could not be renewed for want of a line is still there. One that was refused is not.
      const { slug, authType } = connection;
      const isKept = authType === 'oauth' && (await getCredentialManager().hasLlmCredentials(slug, authType));
      return isKept ? {} : { status: REFUSED };
    }
    await createAnthropicClient(
      { kind: key ? 'apiKey' : 'authToken', value: secret },
      env.ANTHROPIC_BASE_URL,
    ).models.list(
      { limit: 1 },
      {
        timeout: ANSWER_WAIT_MS,
        maxRetries: 0,
        headers: oauthToken ? { 'anthropic-beta': ANTHROPIC_OAUTH_BETA } : {},
      },
    );
    return { status: 200 };
  } catch (error) {
    return { status: error instanceof APIError ? error.status : undefined };
  }
}

/**
 * No run will show the failure, and only the user can end it. So they hear of it once a day while it stops all automations, and
 * once where it is that of a connection which only some chats have.
 */
async function tellRefused(
  { services, refusalsToldOn }: SessionContext,
  connection: LlmConnection,
): Promise<void> {
  const { slug } = connection;
  const today = new Date().toDateString();
  const isDue = slug === getDefaultLlmConnection() && refusalsToldOn.get(slug) !== today;
  if (isConnectionAuthFailed(slug) && !isDue) return;
  markConnectionAuthFailed(slug);
  refusalsToldOn.set(slug, today);
  const reason = await findAuthError(connection);
  services.showNotification?.('Work that is due waits for you', `${connection.name}: ${reason}`);
}

/** The list of models can be had all the same, and each piece of work would fail until the limit is over. */
function isLimitReached(
  { services, refusalsToldOn }: SessionContext,
  { slug, name, limitReachedUntil: until = 0 }: LlmConnection,
): boolean {
  if (until <= Date.now()) return false;
  const today = new Date().toDateString();
  if (refusalsToldOn.get(slug) !== today) {
    refusalsToldOn.set(slug, today);
    const end = new Date(until).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });
    services.showNotification?.(
      'Work that is due waits',
      `${name}: the usage limit is reached until ${end}.`,
    );
  }
  return true;
}

async function canReach(context: SessionContext, connection: LlmConnection): Promise<boolean> {
  if (isLimitReached(context, connection)) return false;
  let { status } = await askProvider(context, connection);
  // A token may have been taken back before its time.
  if (status === REFUSED) ({ status } = await askProvider(context, connection, { forceRefresh: true }));
  if (status === REFUSED) await tellRefused(context, connection);
  if (status === undefined || status === REFUSED || status >= BAD_GATEWAY) return false;
  // Without a sign-in, the work on a key of the user's own would begin without their apps.
  const signIn = await context.services.authProvider?.resolveCredential();
  if (!signIn || signIn.type === 'resolved') return true;
  const managed = getLlmConnections().find(({ authType }) => authType === 'managed');
  if (managed && signIn.type !== 'refresh_failed') await tellRefused(context, managed);
  return false;
}

/**
 * Whether the user is signed in, and a message would reach the model now: of a session, or of a new one. All that falls due
 * while nobody may be there asks this before it begins, and otherwise stays due. An answer that only lacks the list of
 * models is a yes. Whoever looks at many sessions in a row keeps the `answers`, so that each connection is asked once.
 */
export async function canReachModel(
  context: SessionContext,
  sessionId?: string | null,
  answers: ConnectionAnswers = new Map(),
): Promise<boolean> {
  const session = sessionId ? context.sessions.resolve(sessionId) : null;
  const connection = resolveSessionConnection(
    session ? getSelectedSessionConnectionSlug(session.connectionBinding) : undefined,
  );
  if (!connection) return false;
  const answer = answers.get(connection.slug) ?? canReach(context, connection);
  answers.set(connection.slug, answer);
  return answer;
}
