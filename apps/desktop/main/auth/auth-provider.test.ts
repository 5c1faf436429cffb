/*
 * Checks how the stored sign-in survives or ends when refreshes are shared, refused, unreachable,
 * slow or overtaken by another sign-in. The tests use either the real local backend or a small
 * loopback server that answers in a chosen way, and judge the result by the credential store and
 * the statuses broadcast to windows.
 */
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAccount, startSignedInAccount } from './account.fixture';

const WORKSPACES = '/api/v1/workspaces';

test('ten calls that meet a 401 cause one refresh', async () => {
  const { credentialManager, backendFetch, statuses } = await startSignedInAccount();
  // Only the access token is spoiled. The refresh token stays good, so the retry can succeed.
  await credentialManager.setAuth({ ...(await credentialManager.getAuth()), value: 'refused' });
  const responses = await Promise.all(Array.from({ length: 10 }, () => backendFetch(WORKSPACES)));
  expect(responses.map((response) => response.status)).toEqual(Array(10).fill(200));
  // A successful refresh broadcasts one status and storing the login broadcasts none, so one
  // status means one refresh.
  expect(statuses).toHaveLength(1);
});

test('a revoked refresh token signs every window out', async () => {
  const { backend, authProvider, backendFetch, statuses } = await startSignedInAccount();
  const resetWindows = vi.fn();
  authProvider.setAuthLossWindowResetHandler(resetWindows);
  // Sent straight to the backend, so the provider still holds its tokens and learns of the
  // revocation only by refreshing.
  await backend.send('POST', '/auth/logout', backend.tokens);
  expect(await authProvider.resolveCredential({ forceRefresh: true })).toEqual({ type: 'session_expired' });
  expect(resetWindows).toHaveBeenCalledOnce();
  expect(statuses).toEqual([{ authenticated: false }]);
  await expect(backendFetch(WORKSPACES)).rejects.toThrow('Managed authentication required');
});

test('a stopped backend neither signs the user out nor keeps them from signing out', async () => {
  const { backend, authProvider } = await startSignedInAccount();
  await backend.stop();
  // An unreachable backend is no rejection, so the stored token, still in date, is handed out
  // again.
  expect(await authProvider.resolveCredential({ forceRefresh: true })).toMatchObject({
    jwt: backend.tokens.access_token,
  });
  // With the expiry a minute in the past there is no good token to fall back on, and the same
  // failure becomes a result. The credential itself stays stored.
  await authProvider.expireCredentialForTest();
  expect(await authProvider.resolveCredential()).toMatchObject({ type: 'refresh_failed' });
  expect(await authProvider.getStatus()).toMatchObject({ type: 'active' });
  await authProvider.logout();
  expect(await authProvider.getStatus()).toEqual({ type: 'inactive' });
});

test('a token that is still good serves while its renewal stalls', async () => {
  const stalled = await startLoopbackServer(() => {});
  onTestFinished(stalled.close);
  const { authProvider, credentialManager } = createAccount(stalled.url);
  // An hour lies inside the seven-day renewal window, so a refresh starts, yet the token is still
  // good and the wait for it ends after 1.5 seconds. Waiting for the request itself would take 15,
  // beyond the bound below.
  const inAnHour = Date.now() + 3_600_000;
  await credentialManager.setAuth({ value: 'good', refreshToken: 'r', expiresAt: inAnHour });
  const startedAt = Date.now();
  expect(await authProvider.resolveCredential()).toMatchObject({ type: 'resolved', jwt: 'good' });
  expect(Date.now() - startedAt).toBeLessThan(10_000);
});

test.each([200, 401])(
  'a refresh answered %i after another user has signed in changes nothing',
  async (status) => {
    const server = await startLoopbackServer(async (request, response) => {
      if (request.url === '/auth/refresh') {
        // The user changes while the refresh is unanswered. The first sign-in made the generation
        // 1, which the refresh remembers; this sign-out and sign-in make it 3, so the late reply
        // no longer counts.
        await authProvider.logout();
        await authProvider.storeCredentials({
          jwt: 'second',
          refreshToken: 'r2',
          email: 'second@example.com',
        });
      }
      response.writeHead(status).end(JSON.stringify({ access_token: 'late', refresh_token: 'late' }));
    });
    onTestFinished(server.close);
    const { authProvider, credentialManager } = createAccount(server.url);
    await authProvider.storeCredentials({ jwt: 'first', refreshToken: 'r1', email: 'first@example.com' });
    await authProvider.resolveCredential();
    expect(await credentialManager.getAuth()).toMatchObject({
      value: 'second',
      userEmail: 'second@example.com',
    });
  },
);

test("the token goes to the backend's origin alone", async () => {
  const { backend, backendFetch } = await startSignedInAccount();
  // Echoes the Authorization header, so the body shows whether a token came along.
  const stranger = await startLoopbackServer((request, response) =>
    response.end(request.headers.authorization),
  );
  onTestFinished(stranger.close);
  expect(await (await backendFetch(stranger.url)).text()).toBe('');
  expect((await backendFetch(backend.url + WORKSPACES)).status).toBe(200);
});
