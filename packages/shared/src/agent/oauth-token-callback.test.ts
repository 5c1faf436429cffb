/*
 * Tests the token callback with stubbed refreshes: one that hangs past the timeout, and one that
 * fails once.
 */
import { expect, test, vi } from 'vitest';
import { buildGetOAuthTokenCallback } from './oauth-token-callback';

const call = { signal: new AbortController().signal };

test('a slow refresh times its caller out, and still serves a later one', async () => {
  const token = Promise.withResolvers<string>();
  const refresh = vi.fn(() => token.promise);
  // The promise is still unresolved after 1 ms, so the first call must time out.
  const getToken = buildGetOAuthTokenCallback(refresh, { timeoutMs: 1 });
  expect(await getToken(call)).toBeNull();
  const joined = getToken(call);
  token.resolve('fresh');
  expect(await joined).toBe('fresh');
  expect(refresh).toHaveBeenCalledOnce();
});

test('an abort or a failure gives null, and the next call tries again', async () => {
  const getToken = buildGetOAuthTokenCallback(
    vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue('fresh'),
  );
  // The aborted call never reaches the refresh, so the single rejection falls to the second call.
  expect([
    await getToken({ signal: AbortSignal.abort() }),
    await getToken(call),
    await getToken(call),
  ]).toEqual([null, null, 'fresh']);
});
