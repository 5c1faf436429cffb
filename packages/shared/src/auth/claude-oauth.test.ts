/*
 * Runs sign-in, code exchange and token refresh against a local server that plays the provider. A
 * test queues the replies and can read back the grants that were posted. Credentials go to a
 * temporary configuration folder, and opening the browser is mocked away.
 */
import { createHash } from 'node:crypto';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { getCredentialManager } from '../credentials/manager';
import { exchangeClaudeCode, hasValidOAuthState, startClaudeOAuth } from './claude-oauth';
import { getValidClaudeOAuthToken } from './claude-token';

vi.mock('../process/open-url', () => ({ openUrl: async () => {} }));

/**
 * Replies are used up in order, one for each request, so a request too many finds nothing to send.
 * The meanwhile callback runs after the grant has arrived and before the answer leaves, which lets
 * a test change the stored credentials during a refresh.
 */
async function startProvider(...replies: [status: number, body: object, meanwhile?: () => unknown][]) {
  const grants: Record<string, string>[] = [];
  const server = await startLoopbackServer(async (request, response) => {
    grants.push(JSON.parse(String(await readBody(request))));
    const [status, body, meanwhile] = replies.shift()!;
    await meanwhile?.();
    response.writeHead(status).end(JSON.stringify(body));
  });
  vi.stubEnv('OSTRAL_CONFIG_DIR', tempDir());
  vi.stubEnv('OSTRAL_CLAUDE_OAUTH_CLIENT_ID', 'client');
  for (const host of ['WEB', 'PLATFORM', 'CONSOLE'])
    vi.stubEnv(`OSTRAL_CLAUDE_OAUTH_${host}_URL`, server.url);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    return server.close();
  });
  return grants;
}

function storeToken(expiresInMs: number) {
  return getCredentialManager().setLlmOAuth('max', {
    accessToken: 'old',
    refreshToken: 'r1',
    expiresAt: Date.now() + expiresInMs,
  });
}

// Relies on the OAuth variables being unset in the environment of the test run.
test('says so when subscription sign-in is not set up', async () => {
  await expect(startClaudeOAuth()).rejects.toThrow('not set up');
});

test('exchanges a pasted "code#state", also after a refused code', async () => {
  const grants = await startProvider(
    [400, { error_description: 'Bad code' }],
    [200, { access_token: 'a', refresh_token: 'r', scope: 'x y' }],
  );
  const query = new URL(await startClaudeOAuth()).searchParams;
  // Uses up the queued 400. The pending state survives it, so the next code goes out with the same
  // verifier.
  await expect(exchangeClaudeCode('typo')).rejects.toThrow('Token exchange failed: 400 - Bad code');
  expect(await exchangeClaudeCode('abc#pasted')).toEqual({
    accessToken: 'a',
    refreshToken: 'r',
    scopes: ['x', 'y'],
  });
  // The part after the # is dropped: the state sent is the one made at the start, not "pasted".
  expect(grants[1]).toMatchObject({ code: 'abc', state: query.get('state'), client_id: 'client' });
  // With S256 the challenge is the SHA-256 digest of the verifier in base64url, so this shows that
  // the two belong together.
  expect(createHash('sha256').update(grants[1]!.code_verifier!).digest('base64url')).toBe(
    query.get('code_challenge'),
  );
  expect(hasValidOAuthState()).toBe(false);
});

test('concurrent callers share one refresh, which keeps an unrotated refresh token', async () => {
  const grants = await startProvider([200, { access_token: 'new', expires_in: 3600 }]);
  // One minute has to lie within the expiry buffer, or the stored token would be returned and no
  // grant sent.
  await storeToken(60_000);
  // The three calls overlap, so two of them join the refresh of the first. The fourth comes later
  // and gets the stored token, which is now good for an hour.
  const results = await Promise.all([1, 2, 3].map(() => getValidClaudeOAuthToken('max')));
  results.push(await getValidClaudeOAuthToken('max'));
  expect(results).toEqual(Array(4).fill({ accessToken: 'new' }));
  expect(grants).toHaveLength(1);
  expect(await getCredentialManager().getLlmOAuth('max')).toMatchObject({ refreshToken: 'r1' });
});

const rejected = { error: 'invalid_grant', error_description: 'Token was revoked' };
const signInAgain = {
  accessToken: null,
  migrationRequired: expect.objectContaining({ reason: 'legacy_token' }),
};

// Credentials are deleted only when the provider rejects the refresh token itself and no fallback
// applies. A 500 says nothing about the token, so it is kept.
test.each([
  { status: 400, body: rejected, fallback: false, result: signInAgain, kept: false },
  { status: 400, body: rejected, fallback: true, result: { accessToken: 'old' }, kept: true },
  { status: 500, body: {}, fallback: false, result: { accessToken: null }, kept: true },
])(
  'a refresh refused with $status (fallback: $fallback)',
  async ({ status, body, fallback, result, kept }) => {
    await startProvider([status, body]);
    // An hour of validity keeps the old token fit as a fallback, so it is forceRefresh that causes
    // the request.
    await storeToken(3_600_000);
    expect(
      await getValidClaudeOAuthToken('max', {
        forceRefresh: true,
        fallbackToCachedOnRefreshFailure: fallback,
      }),
    ).toEqual(result);
    expect(await getCredentialManager().hasLlmOAuthCredential('max')).toBe(kept);
  },
);

test.each([
  { status: 400, body: rejected },
  { status: 200, body: { access_token: 'of the previous account' } },
])('a refresh answered with $status does not undo a newer sign-in', async ({ status, body }) => {
  // Stores r2 while the request made with r1 is still open. That difference is how the refresh
  // notices the new sign-in.
  const signInAnew = () =>
    getCredentialManager().setLlmOAuth('max', { accessToken: 'new', refreshToken: 'r2' });
  await startProvider([status, body, signInAnew]);
  await storeToken(0);
  // After the 200 the token just received is dropped, and after the 400 the new credentials escape
  // deletion.
  expect(await getValidClaudeOAuthToken('max')).toEqual({ accessToken: 'new' });
  expect(await getCredentialManager().getLlmOAuth('max')).toMatchObject({ accessToken: 'new' });
});
