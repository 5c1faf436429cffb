/*
 * Runs canReachModel against a loopback provider or a scripted model and checks two things for
 * each case: the yes or no, and whether the connection is marked as auth failed or the user
 * notified. A refusal has to leave a mark, while a lost line or a failed renewal must not. The
 * cases share process-wide state, such as the auth-failed marks, stubbed environment variables and
 * the clock, so marks are cleared between steps and the rest is undone with onTestFinished. Within
 * a test the steps build on one another, and their order matters.
 */
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { apiError, SCRIPTED_API_KEY } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { clearConnectionAuthFailed, isConnectionAuthFailed } from '../../llm/auth-failed';
import { setupConnection } from '../../llm/setup-connection';
import { testConnection } from '../../llm/test-connection';
import { addConnection } from '../../session-runtime/runtime.fixture';
import { startSessionManager } from '../session-manager.fixture';

test("the signed-in user's model is out of reach without a line, a good key or a sign-in", async () => {
  const showNotification = vi.fn();
  const { manager, refuseKey, backend } = await startSessionManager({ showNotification });
  expect(await manager.canReachModel()).toBe(true);

  // While the key is refused, canReach asks twice, the second time with a forced refresh, and only
  // then marks the connection. The function returned here lifts the refusal.
  const accept = await refuseKey();
  expect([await manager.canReachModel(), isConnectionAuthFailed('ostral')]).toEqual([false, true]);
  // Still false, but silent: the connection is marked and today's date is already in
  // refusalsToldOn.
  expect(await manager.canReachModel()).toBe(false);
  const told = [expect.any(String), expect.stringContaining('refused. Sign out')];
  expect(showNotification.mock.calls).toEqual([told]);
  // Any text other than today's date string makes the notice due again, because the default
  // connection is told once a day.
  manager.context.refusalsToldOn.set('ostral', 'yesterday');
  expect(await manager.canReachModel()).toBe(false);
  expect(showNotification.mock.calls).toEqual([told, told]);
  accept();
  expect(await manager.canReachModel()).toBe(true);
  // Cleared by hand, so that the false expected for the mark below shows that the next case sets
  // none.
  clearConnectionAuthFailed('ostral');

  // A sign-in that could not be renewed was not refused.
  const { authProvider } = manager.context.services;
  // With refresh_failed, askProvider returns no status, so canReach says no before it gets to
  // tellRefused.
  vi.spyOn(authProvider!, 'resolveCredential').mockResolvedValueOnce({
    type: 'refresh_failed',
    error: 'Lost',
  });
  expect([await manager.canReachModel(), isConnectionAuthFailed('ostral')]).toEqual([false, false]);

  // A failed connection carries no HTTP status, and an undefined status counts as out of reach,
  // not as refused.
  backend.context.accounts.setModelAccess({ apiKey: SCRIPTED_API_KEY, baseUrl: 'http://127.0.0.1:9' });
  expect(await manager.canReachModel()).toBe(false);
  await authProvider?.logout();
  expect(await manager.canReachModel()).toBe(false);
});

// Only 401 and statuses from 502 up mean no. A 404 is below 502 and is not 401, so the provider
// counts as reachable although it lists no models.
test.each([
  ['has no list of models', 404, true],
  ['refuses the key', 401, false],
  ['cannot reach its own upstream', 502, false],
])('a provider that %s: %i', async (_case, status, isReachable) => {
  const provider = await startLoopbackServer((_, response) => response.writeHead(status).end());
  onTestFinished(() => provider.close());
  const showNotification = vi.fn();
  const { manager, create } = await startSessionManager({ showNotification });
  await addConnection('own', { baseUrl: provider.url }, 'key');
  const { id } = await create({ llmConnection: 'own' });
  // With the id the session's own provider is asked; without it the default connection, which
  // still answers.
  expect([await manager.canReachModel(id), await manager.canReachModel()]).toEqual([isReachable, true]);
  // The prepared answer is the opposite of the real one, so getting it back proves that the map is
  // used and the provider is not asked again.
  const answers = new Map([['own', Promise.resolve(!isReachable)]]);
  expect(await manager.canReachModel(id, answers)).toBe(!isReachable);

  // The apps of a run go with the sign-in, whosever the key is.
  await manager.context.services.authProvider?.logout();
  // The 401 case has already sent its notice, and only those after the sign-out are to be counted.
  showNotification.mockClear();
  expect([await manager.canReachModel(id), await manager.canReachModel(id)]).toEqual([false, false]);
  // A 404 gets as far as the sign-in check, which tells of the managed connection once and is
  // silent the second time. With 401 or 502 canReach returns before that check, and the refusal of
  // 'own' has been told already.
  expect(showNotification).toHaveBeenCalledTimes(isReachable ? 1 : 0);
});

test.each([
  ['cannot be asked', undefined, false],
  ['refuses it', { error: 'invalid_grant' }, true],
])('a subscription whose token has run out, and whose provider %s', async (_case, refusal, isRefused) => {
  // Either an OAuth refusal with status 400, or a socket closed without any answer, which stands
  // for a lost line.
  const provider = await startLoopbackServer((_, response) =>
    refusal ? response.writeHead(400).end(JSON.stringify(refusal)) : response.destroy(),
  );
  onTestFinished(() => provider.close());
  vi.stubEnv('OSTRAL_CLAUDE_OAUTH_CLIENT_ID', 'client');
  // Every OAuth host points at the loopback server, so the renewal gets the answer chosen above.
  for (const host of ['WEB', 'PLATFORM', 'CONSOLE'])
    vi.stubEnv(`OSTRAL_CLAUDE_OAUTH_${host}_URL`, provider.url);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { manager, create, turn } = await startSessionManager();
  await addConnection('max', { providerType: 'anthropic', authType: 'oauth' });
  // An expiry of 1 ms after the epoch is long past, so the access token has to be renewed before
  // use.
  await getCredentialManager().setLlmOAuth('max', { accessToken: 'old', refreshToken: 'once', expiresAt: 1 });
  const session = await create({ llmConnection: 'max' });
  // It takes two turns, as handleConnectionAuthInterrupted marks a connection only at a second
  // interruption, and only if the first refresh gave a token or left no refresh token stored.
  for (const text of ['Good morning', 'Are you there?']) await turn(session, text);
  expect(isConnectionAuthFailed('max')).toBe(isRefused);
  // The turns may have set the mark. Without this the next check could not show that canReachModel
  // sets it by itself.
  clearConnectionAuthFailed('max');
  expect([await manager.canReachModel(session.id), isConnectionAuthFailed('max')]).toEqual([
    false,
    isRefused,
  ]);
  expect((await testConnection('max', '')).success).toBe(false);
  expect(isConnectionAuthFailed('max')).toBe(isRefused);
});

test.each([
  ['five_hour', false],
  ['seven_day_opus', true],
])('a subscription whose limit %s is reached serves other models: %s', async (claim, isReachable) => {
  const showNotification = vi.fn();
  const app = await startSessionManager({ showNotification });
  const { model, create, turn } = app;
  vi.stubEnv('OSTRAL_ANTHROPIC_URL', model.url);
  onTestFinished(() => void vi.unstubAllEnvs());
  await addConnection('max', { providerType: 'anthropic', authType: 'oauth' });
  await getCredentialManager().setLlmOAuth('max', { accessToken: 'good' });
  const { id } = await create({ llmConnection: 'max' });
  // The header takes seconds since the epoch, here one hour ahead, while the code under test
  // compares milliseconds.
  const reset = Math.floor(Date.now() / 1000) + 3600;
  const headers = {
    'anthropic-ratelimit-unified-status': 'rejected',
    'anthropic-ratelimit-unified-reset': String(reset),
    'anthropic-ratelimit-unified-representative-claim': claim,
  };
  model.script(apiError(429, 'rate_limit_error', 'Too much', headers));
  expect((await turn({ id }, 'Good morning')).reason).toBe('error');

  // The limit has to outlast a restart, so it cannot live in the session context, whose maps start
  // empty. The manager is taken from the app only afterwards.
  await app.restart();
  const { manager } = app;
  expect([await manager.canReachModel(id), await manager.canReachModel(id)]).toEqual([
    isReachable,
    isReachable,
  ]);
  expect(showNotification).toHaveBeenCalledTimes(isReachable ? 0 : 1);
  // One second past the reset. As no fake timers are on, only Date is changed and real timeouts
  // still run.
  vi.setSystemTime((reset + 1) * 1000);
  onTestFinished(() => void vi.useRealTimers());
  expect(await manager.canReachModel(id)).toBe(true);

  // With the real clock the reset lies ahead again, so for five_hour the yes below has to come
  // from the new credential and not from the passing of time.
  vi.useRealTimers();
  // The user has signed in to another account.
  const deps = { sessionManager: manager, proxyUrl: '', broadcastInvalidation: () => {} };
  await setupConnection({ slug: 'max', credential: 'other' }, deps);
  expect(await manager.canReachModel(id)).toBe(true);
});
