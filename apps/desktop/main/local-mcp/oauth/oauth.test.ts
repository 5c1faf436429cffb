/*
 * Runs real sign-ins and token renewals for one `notes` entry against a local OAuth server, with
 * the services wired as `setUpLocalMcp` returns them. A test gets a return address from `approve`,
 * hands it to `complete`, and then looks at what `launch`, `check` or `sweep` makes of the stored
 * credential. The server's own switches, such as its token lifetime, an outage or a revocation,
 * are flipped between steps, so the order of the lines within a test matters. Where waiting
 * matters, the clock is faked instead of slept through.
 */
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { mainLog } from '@ostral/shared/logging/logger';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { startOAuthMcpServer } from '@ostral/testkit/mcp-servers/oauth-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { putGlobalServers, setUpLocalMcp, succeeded, untilTestEnds } from '../local-mcp.fixture';
import { LocalMcpOAuthRefreshService } from './oauth-refresh-service';

useFreshConfigFolder();

const entry = (url: string) => ({ notes: { type: 'http', url, authType: 'oauth' } });

/**
 * Starts a server and its services for one test. The sweep service is built from the same services
 * as the launches, so both work on the same stored credential.
 */
async function setUp() {
  const server = await untilTestEnds(startOAuthMcpServer());
  const services = setUpLocalMcp(entry(server.mcpUrl));
  const complete = (url: string) => services.credentialService.completePendingCustomMcpOAuthReturn(url);

  /** The address to which the browser would be sent back. */
  async function approve(): Promise<string> {
    const started = succeeded(await services.statusService.startOAuth(services.address('notes')));
    // The redirect is not followed, because the wanted value is its `location` header; following
    // it would request the callback address itself.
    const response = await fetch('authUrl' in started ? started.authUrl : '', { redirect: 'manual' });
    return response.headers.get('location') ?? '';
  }
  async function signInWithExpiringToken() {
    // The lifetime has to be short before the sign-in, so that the first token is soon due, and
    // long again before any renewal, so that a renewed token is not due at once.
    server.expiresInSeconds = 60;
    succeeded(await complete(await approve()));
    server.expiresInSeconds = 3600;
  }
  // `createScheduler` is a bare mock, so no sweep starts by itself; tests call `sweep` when they
  // want one.
  const refresh = new LocalMcpOAuthRefreshService({
    ...services,
    broadcastInvalidation() {},
    createScheduler: vi.fn(),
    logger: mainLog,
  });
  return {
    ...services,
    server,
    approve,
    complete,
    signInWithExpiringToken,
    sweep: () => refresh.sweepDueCredentials(),
  };
}

test('a return counts once, and not when denied or when the entry has changed', async () => {
  const { server, approve, complete, check, launch } = await setUp();
  // With nothing stored yet, a launch reports the missing credential, while a check offers an
  // address to sign in at.
  expect((await launch('notes')).status.diagnostic?.reason).toBe('credential_missing');
  expect((await check('notes')).diagnostic?.authUrl?.url).toContain('/authorize');

  const denied = await approve();
  // A denied return uses up its state too. The same address without the error is then unknown, so
  // a denial cannot be turned into a sign-in afterwards.
  expect(await complete(`${denied}&error=access_denied`)).toMatchObject({ error: 'authorization_failed' });
  expect(await complete(denied)).toMatchObject({ error: 'state_not_found' });
  // The sign-in starts for the old URL and the entry gains `?v=2` before the browser returns, so
  // the token would belong to a configuration that no longer exists.
  const stale = await approve();
  putGlobalServers(entry(`${server.mcpUrl}?v=2`));
  expect(await complete(stale)).toMatchObject({ error: 'stale_config' });
  // Neither the denied nor the stale return may leave a credential behind.
  expect(await getCredentialManager().list()).toEqual([]);

  const good = await approve();
  // Both calls start before either has finished. The first claims the state, so the second must
  // find nothing, even though the token exchange may still be running.
  expect(await Promise.all([complete(good), complete(good)])).toMatchObject([
    { ok: true },
    { error: 'state_not_found' },
  ]);
  expect((await launch('notes')).launchable).toBe(true);
});

// The entry has only a `url`, so the need for OAuth has to be learned from the server. Launches
// must leave the client count at 0; a check may register one.
test('an entry that declares nothing can be signed in to, and a launch registers no client', async () => {
  const { server, approve, complete, check, launch } = await setUp();
  putGlobalServers({ notes: { url: server.mcpUrl } });
  expect((await launch('notes')).status).toMatchObject({ status: 'needs_auth' });
  expect(server.clientCount).toBe(0);
  const offersSignIn = async () => (await check('notes', {})).diagnostic?.authUrl?.url.includes('/authorize');
  expect(await offersSignIn()).toBe(true);
  await launch('notes');
  expect(await offersSignIn()).toBe(true);
  // Two checks with a launch between them share one client, so the second offer reuses the first
  // registration.
  expect(server.clientCount).toBe(1);
  succeeded(await complete(await approve()));
  expect((await launch('notes')).launchable).toBe(true);

  // A vendor sends the browser only where the client said that it would.
  vi.stubEnv('OSTRAL_LOCAL_MCP_OAUTH_CALLBACK_PORT', '4118');
  server.revoke();
  expect((await launch('notes')).status.diagnostic?.reason).toBe('credential_expired');
  // The callback port was set after the first client had registered, so this sign-in succeeds only
  // if the client and the return address agree again.
  succeeded(await complete(await approve()));
});

test('a sign-in that cannot start says why: the server takes only a token, or is out of reach', async () => {
  const { mcpUrl, close } = await untilTestEnds(startHttpMcpServer({ token: 'static' }));
  const { statusService, address } = setUpLocalMcp(entry(mcpUrl));
  expect(await statusService.startOAuth(address('notes'))).toMatchObject({
    error: 'authorization_failed',
    message: expect.stringContaining('"headers", in place of its "authType", in mcp.json'),
  });
  // Closing the server keeps its address in the entry, so the second start meets a refused
  // connection and the message has to name the host.
  await close();
  expect(await statusService.startOAuth(address('notes'))).toMatchObject({
    message: expect.stringMatching(/^Could not reach 127/),
  });
});

test('an expiring token is renewed once for all who need it, and a revoked one asks for a sign-in', async () => {
  const { server, signInWithExpiringToken, launch, credentialService } = await setUp();
  await signInWithExpiringToken();
  // This record is read before any renewal, so it still holds the old token when it is used
  // further down.
  const [listedEarlier] = await credentialService.listCustomMcpOAuthCredentials();
  // Two launches compete for the renewal, and the third starts after both have ended and finds a
  // token good for an hour.
  const launches = [...(await Promise.all([launch('notes'), launch('notes')])), await launch('notes')];
  expect(launches.map(({ launchable }) => launchable)).toEqual([true, true, true]);
  succeeded(await credentialService.refreshCustomMcpOAuthCredential(listedEarlier!, server.mcpUrl));
  // Three launches and one direct renewal with an outdated record add up to a single request to
  // the server.
  expect(server.refreshCount).toBe(1);

  server.revoke();
  expect((await launch('notes')).status.status).toBe('needs_auth');
});

// `invalid_grant` ordinarily means that a refresh token is dead, so this case shows that it is not
// taken as final when the resource was the cause.
test.each(['invalid_target', 'invalid_grant'])(
  'a server that refuses the resource with %s still renews its token',
  async (refusal) => {
    const { server, signInWithExpiringToken, launch } = await setUp();
    await signInWithExpiringToken();
    // Set only after the sign-in, so that the renewal is the request that meets the refusal.
    server.refusesResourceWith = refusal;
    expect((await launch('notes')).launchable).toBe(true);
  },
);

test('after a short outage a message gets its server back, while the sweep still backs off', async () => {
  const { server, signInWithExpiringToken, launch, sweep } = await setUp();
  await signInWithExpiringToken();
  server.unavailable = true;
  // This sweep fails during the outage and starts the waiting time that the rest of the test
  // measures.
  await sweep();
  server.unavailable = false;
  // Only `Date` is faked. Real timers keep running, which the network requests to the local server
  // may depend on.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // The server is back, but the failure is too recent for a launch to try again.
  expect((await launch('notes')).launchable).toBe(false);
  vi.setSystemTime(Date.now() + 30_000);
  // After 30 seconds the sweep still holds back while a launch already renews. The sweep goes
  // first, since a renewed token would leave it nothing to suppress.
  expect(await sweep()).toMatchObject({ suppressedRefreshAttempts: 1 });
  expect((await launch('notes')).launchable).toBe(true);
});

test('a token is not sent to the host that the entry was edited to', async () => {
  const { approve, complete, check } = await setUp();
  succeeded(await complete(await approve()));
  const other = await untilTestEnds(startHttpMcpServer());
  putGlobalServers(entry(other.mcpUrl));
  // The connection has to succeed, or the empty header list below would prove nothing: the other
  // server must have been reached without a token.
  expect((await check('notes')).status).toBe('connected');
  expect(other.seenHeaders.filter(({ authorization }) => authorization)).toEqual([]);
});

test('the sweep backs off after an outage, renews later, and shows a revoked sign-in', async () => {
  const { server, signInWithExpiringToken, sweep, statusService, inspect } = await setUp();
  await signInWithExpiringToken();
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // The steps add up: calls with 14, 1, 29 and 1 land 14, 15, 44 and 45 minutes after the first
  // sweep.
  const minutesLater = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    return sweep();
  };

  server.unavailable = true;
  expect(await sweep()).toMatchObject({ transientFailures: 1 });
  server.unavailable = false;
  expect(await minutesLater(14)).toMatchObject({ suppressedRefreshAttempts: 1 });
  // The wait after a failure ends at 15 minutes: at 14 the attempt was suppressed, now it runs and
  // brings a token that lasts 60 minutes.
  expect(await minutesLater(1)).toMatchObject({ refreshed: 1 });
  // With 31 of its 60 minutes left the token is looked at but not due. One minute later, with 30
  // left, it is, and the renewal meets the revocation.
  expect(await minutesLater(29)).toMatchObject({ checked: 1, due: 0 });

  server.revoke();
  expect(await minutesLater(1)).toMatchObject({ terminalFailures: 1 });
  // The sweep's final failure has to show in the projected status, without a launch or a check in
  // between.
  expect(await statusService.getStatusProjection(inspect())).toMatchObject([
    { status: 'needs_auth', diagnostic: { reason: 'credential_expired' } },
  ]);
});
