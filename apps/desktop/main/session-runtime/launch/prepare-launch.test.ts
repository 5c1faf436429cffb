/*
 * Runs launches through the shared fixture against a temporary configuration, and checks what the
 * engine would be given. The cases cover managed sign-in, its failures, the choice of credential
 * variables, OAuth tokens without a refresh, and the mapping of models onto other providers. Most
 * compare the launch plan or the environment, and the failure cases also check that the session
 * kept its state.
 */
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { sessionLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CredentialResolution } from '../../auth/auth-provider';
import { addConnection, launch, newSession } from '../runtime.fixture';
import { shouldRefreshAgentCredentialsForSend } from './credential-snapshot';
import { resolveSessionEnvOverrides } from './env-overrides';

const DAY = 24 * 60 * 60_000;
/**
 * Stands in for the sign-in provider and gives the same answer to every request.
 */
const answering = (result: CredentialResolution) => ({
  authProvider: { resolveCredential: async () => result },
});

useFreshConfigFolder();
beforeEach(() => putConfig());

test('a managed launch locks the session, and goes through the current proxy under its own path', async () => {
  // The comma and the equals sign would split the telemetry attributes, which are joined as
  // key=value pairs with commas. They must therefore arrive as %2C and %3D.
  setMainTelemetryContext({ userEmail: 'a,b=c@example.com' });
  // The stored address is out of date on purpose: its host must give way to the current proxy,
  // while the last segment, minimax, remains.
  await addConnection('minimax', { authType: 'managed', baseUrl: 'http://stale/minimax' });
  const session = newSession({ todoTaskId: 'task' });
  const { launchPlan } = await launch(session, {
    proxyUrl: 'http://proxy/',
    ...answering({ type: 'resolved', jwt: 'jwt', expiresAt: 10 * DAY }),
  });

  expect(session.connectionBinding).toEqual({ kind: 'bound', slug: 'minimax' });
  expect(session.envOverrides).toMatchObject({
    ANTHROPIC_BASE_URL: `http://proxy/minimax/sess/${session.id}`,
    ANTHROPIC_AUTH_TOKEN: 'jwt',
    CLAUDE_CODE_OAUTH_TOKEN: '',
    OTEL_RESOURCE_ATTRIBUTES: expect.stringContaining('user.email=a%2Cb%3Dc@example.com'),
  });
  expect(launchPlan.blockedToolNames).toContain('AskUserQuestion');
  const isStaleOnDay = (day: number) =>
    shouldRefreshAgentCredentialsForSend(session.agentCredentialSnapshot, { now: day * DAY });
  // The token expires on day 10 and must have more than 7 days left. On day 2 there are 8, which
  // is enough, but on day 3 there are exactly 7, which is not.
  expect([2, 3].map(isStaleOnDay)).toEqual([false, true]);
});

test.each([
  [{ type: 'refresh_failed', error: 'down' }, 'managed_auth_refresh_failed'],
  [{ type: 'no_session' }, 'managed_auth_unavailable'],
] as const)('%j fails the launch and leaves the session alone', async (result, name) => {
  await addConnection('ostral', { authType: 'managed' });
  const session = newSession();
  await expect(launch(session, answering(result))).rejects.toMatchObject({ name });
  // The sign-in is checked before the session is locked or given its environment, so both still
  // have their first values.
  expect([session.connectionBinding.kind, session.envOverrides]).toEqual(['inherited', undefined]);
});

// The expected blanks matter: an empty override hides the ambient variable from the engine,
// whereas an absent one would let it through. An address without a key gets the filler
// 'not-needed', and a key for a custom endpoint travels as the auth token instead of the API key.
test.each([
  [{ providerType: 'anthropic' }, 'own', { ANTHROPIC_API_KEY: 'own', ANTHROPIC_BASE_URL: '' }],
  [{ providerType: 'anthropic' }, undefined, { ANTHROPIC_API_KEY: '', ANTHROPIC_AUTH_TOKEN: '' }],
  [{ baseUrl: 'http://local' }, undefined, { ANTHROPIC_API_KEY: 'not-needed' }],
  [
    { authType: 'api_key_with_endpoint', baseUrl: 'http://x' },
    'own',
    { ANTHROPIC_AUTH_TOKEN: 'own', ANTHROPIC_API_KEY: '' },
  ],
] as const)('%j with the key %s inherits no ambient credential', async (members, key, expected) => {
  // This value must not turn up in any of the rows.
  vi.stubEnv('ANTHROPIC_API_KEY', 'ambient');
  await addConnection('own', members, key);
  expect((await launch(newSession())).launchContext.envOverrides).toMatchObject(expected);
});

test('an OAuth token that cannot be refreshed ahead of time is used as it is', async () => {
  await addConnection('max', { providerType: 'anthropic', authType: 'oauth' });
  await getCredentialManager().setLlmOAuth('max', { accessToken: 'long-lived' });
  const deps = { proxyUrl: '', log: sessionLog, sessionId: 's' };
  // The stored record has an access token and nothing to renew it with, so the forced refresh
  // can't succeed. The result depends on the fallback to the cached token that `oauthEnv` asks
  // for.
  const { envOverrides } = await resolveSessionEnvOverrides(getLlmConnection('max'), deps, {
    forceRefresh: true,
  });
  expect(envOverrides.CLAUDE_CODE_OAUTH_TOKEN).toBe('long-lived');
});

// Unlike the keyless address above, this auth type demands a stored key, and the error ends the
// launch.
test('a connection that needs a key fails without one', async () => {
  await addConnection('bare', { authType: 'api_key_with_endpoint', baseUrl: 'http://x' });
  await expect(launch(newSession())).rejects.toThrow('No API key found for connection: bare');
});

test('a session that names a Claude model runs on another provider', async () => {
  await addConnection('other', { baseUrl: 'http://x', models: ['m-2', 'm-1'], defaultModel: 'm-1' }, 'key');
  const { launchPlan } = await launch(newSession({ model: 'claude-opus-4-7' }));
  // The connection's default is chosen, although m-2 stands first in its list.
  expect(launchPlan.runtimeInput).toMatchObject({ session: { model: 'm-1' } });
});

test("Auto runs on a compatible provider's own Opus", async () => {
  await addConnection(
    'router',
    { baseUrl: 'http://x', models: ['anthropic/claude-opus-4.5', 'anthropic/claude-haiku-4.5'] },
    'key',
  );
  const { launchPlan } = await launch(newSession({ model: FACTORY_DEFAULT_MODEL }));
  // The session's model must be the provider's own name, since the driver prefers that field to
  // the plan's general model. The small model is picked from the same list.
  expect(launchPlan.runtimeInput).toMatchObject({
    session: { model: 'anthropic/claude-opus-4.5' },
    miniModel: 'anthropic/claude-haiku-4.5',
  });
});
