/*
 * Runs the connect flow against a scripted backend, with the real API client in between and fake
 * timers in place of waiting. The tests change what the backend answers, move the clock and
 * compare what `setUp` recorded: pages opened, endings broadcast, accounts connected, cards
 * completed and paths requested. The order of calls matters: a cancel given to `Promise.all`
 * beside a connect arrives while the start is still unanswered, whereas one awaited after the
 * connect finds a sign-in page already open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConnectApi } from './connect-api';
import { ConnectFlow } from './connect-flow';
import { DEFAULT_CONNECT_TIMING } from './connect-polling';

// The flow refuses a workspace that it cannot find, so here each id stands for an existing one.
vi.mock('@ostral/shared/config/workspaces', () => ({ getWorkspaceByNameOrId: (id: string) => ({ id }) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const SIGN_IN = {
  status: 'pending',
  requestId: 'wsrc_1',
  sourceId: 's1',
  redirectUrl: 'https://example.com/in',
};

/** A hosted backend whose sign-in is completed in the browser. */
function setUp() {
  const backend = {
    // A function and not a stored answer, since the body of a `Response` can be read just once and
    // some tests start twice.
    start: (): Response | Promise<Response> => Response.json(SIGN_IN),
    status: 'pending',
    paths: [] as string[],
  };
  const seen = {
    opened: [] as string[],
    endings: [] as string[],
    connected: [] as unknown[],
    cards: [] as unknown[],
  };
  const flow = new ConnectFlow({
    api: createConnectApi(async (path) => {
      backend.paths.push(path);
      // Any path but the start gets this answer, so a cancel or disconnect is answered like a
      // status poll.
      return path === '/api/v1/connect'
        ? backend.start()
        : Response.json({ status: backend.status, accountIndex: 1 });
    }),
    timing: DEFAULT_CONNECT_TIMING,
    sessionManager: {
      completeAuthRequest: async (_sessionId, result) => void seen.cards.push(result),
      completeAuthRequestsBySource: async () => {},
    },
    resolveIdentity: async () => null,
    openUrl: async (url) => void seen.opened.push(url),
    onConnected: ({ workspaceId, slug, accountIndex }) =>
      seen.connected.push([workspaceId, slug, accountIndex]),
    broadcastInvalidation: () => {},
    broadcastConnectResolved: ({ status }) => seen.endings.push(status),
  });
  const connect = (sourceId?: string, workspaceId = 'w') =>
    flow.connect({
      workspaceId,
      id: 'gmail',
      sourceId,
      sessionContext: { sessionId: 's', authRequestId: 'a' },
    });
  return { backend, seen, flow, connect };
}

test.each([
  ['connected', 'connected', [{ success: true }]],
  ['surprising', 'failed', []],
  ['pending', 'timeout', []],
])(
  "a sign-in whose status is %s ends once, as %s, its page opens again on request, and a chat's card waits for success",
  async (status, ending, cards) => {
    const { backend, seen, connect } = setUp();
    await connect();
    // The same app and account again: the flow reopens the stored page and answers without a new
    // start request, hence no `sourceId` here.
    expect(await connect()).toEqual({ ok: true, data: { status: 'pending', id: 'gmail' } });
    backend.status = status;
    // In the pending case this covers 15 minutes of polling and then an hour of passive watching,
    // which must end without a second entry in `endings`.
    await vi.runAllTimersAsync();
    expect(seen).toMatchObject({
      opened: [SIGN_IN.redirectUrl, SIGN_IN.redirectUrl],
      endings: [ending],
      cards,
    });
    expect(backend.paths.includes('/api/v1/connect/cancel')).toBe(ending !== 'connected');
  },
);

test.each([
  [false, ['cancelled', 'connected'], [['w', 'gmail', 1]]],
  [true, ['cancelled'], []],
])(
  'a sign-in completed after the cancel still counts, unless signed out (%s)',
  async (signOut, endings, connected) => {
    const { backend, seen, flow, connect } = setUp();
    await connect();
    await flow.cancel('w', 'gmail');
    // Half of the hour that the passive watch lasts, so it is still polling every 20 seconds when
    // the status changes.
    await vi.advanceTimersByTimeAsync(30 * 60_000);
    if (signOut) flow.clear();
    backend.status = 'connected';
    await vi.runAllTimersAsync();
    expect(seen).toMatchObject({ endings, connected });
  },
);

test('while one account waits for its sign-in, another can be reconnected, and both count', async () => {
  const { backend, seen, connect } = setUp();
  await connect('first');
  // The new `sourceId` matters. Passive watchers are kept by it, and with `s1` again the success
  // of the second attempt would end the watch over the first.
  backend.start = () => Response.json({ ...SIGN_IN, sourceId: 's2', redirectUrl: 'https://example.com/2' });
  // This retires the first attempt, but its request id starts with `wsrc_`, so a passive watch
  // reports it at its 20-second poll, after the second has been reported.
  await connect('second');
  backend.status = 'connected';
  await vi.runAllTimersAsync();
  expect(seen).toMatchObject({
    opened: [SIGN_IN.redirectUrl, 'https://example.com/2'],
    endings: ['connected', 'connected'],
  });
});

test('two workspaces connect the same app, and a cancel in one leaves the other', async () => {
  const { backend, seen, flow, connect } = setUp();
  await connect();
  // `r2` lacks the `wsrc_` prefix, so the cancel leaves no passive watch behind that could later
  // report this sign-in as connected.
  backend.start = () =>
    Response.json({ ...SIGN_IN, requestId: 'r2', sourceId: 's2', redirectUrl: 'https://example.com/2' });
  await connect(undefined, 'other');
  await flow.cancel('other', 'gmail');
  backend.status = 'connected';
  await vi.runAllTimersAsync();
  expect(seen).toMatchObject({
    opened: [SIGN_IN.redirectUrl, 'https://example.com/2'],
    endings: ['cancelled', 'connected'],
    connected: [['w', 'gmail', 1]],
  });
});

test('no page opens for an address that is not https, or after a cancel during the start', async () => {
  const { backend, seen, flow, connect } = setUp();
  // `connect` registers its attempt before it first waits, so the cancel finds one without a
  // request id. Once the start is answered, the request is cancelled at the backend and no page
  // opens.
  await Promise.all([connect(), flow.cancel('w', 'gmail')]);
  backend.start = () => Response.json({ ...SIGN_IN, redirectUrl: 'http://example.com' });
  expect(await connect()).toMatchObject({ error: { message: 'Unexpected redirect URL scheme' } });
  expect(seen.opened).toEqual([]);
});

test('a start that fails after it was cancelled is not reported', async () => {
  const { backend, seen, flow, connect } = setUp();
  backend.start = () => Response.json({ error: 'connector_unusable' }, { status: 502 });
  const [answer] = await Promise.all([connect(), flow.cancel('w', 'gmail')]);
  // The attempt is already aborted when the error arrives, so the caller gets a pending answer and
  // the cancel remains the one ending.
  expect([answer.ok, seen.endings]).toEqual([true, ['cancelled']]);
});

test.each([
  [false, ['/api/v1/connect', '/api/v1/disconnect']],
  [true, ['/api/v1/connect']],
])(
  'an app that is connected while its user cancels is not kept, unless it was there before (%s)',
  async (isRenewed, paths) => {
    const { backend, seen, flow, connect } = setUp();
    // `isRenewed: false` marks an account that this very request added, so it is disconnected
    // again. With true it existed before and must survive the cancel.
    backend.start = () => Response.json({ status: 'connected', accountIndex: 0, isRenewed });
    await Promise.all([connect(), flow.cancel('w', 'gmail')]);
    expect([backend.paths, seen]).toMatchObject([paths, { endings: ['cancelled'], connected: [] }]);
  },
);

test('an app that is connected just after a cancel stays connected', async () => {
  const { backend, seen, flow, connect } = setUp();
  let known = false;
  const answers: (() => void)[] = [];
  // Holds each start until `answer` runs. `known` is read at that moment, so a later start sees
  // the account that an earlier one created.
  backend.start = () =>
    new Promise((resolve) =>
      answers.push(() => {
        resolve(Response.json({ status: 'connected', accountIndex: 0, isRenewed: known }));
        known = true;
      }),
    );
  const answer = () => {
    for (const give of answers.splice(0)) give();
  };
  const first = connect();
  await vi.advanceTimersByTimeAsync(0);
  const ended = flow.cancel('w', 'gmail');
  // This attempt waits for the cancelled one to be taken back, so the first `answer` below finds
  // just the first start to resolve.
  const second = connect();
  await vi.advanceTimersByTimeAsync(0);
  answer();
  await Promise.all([first, ended]);
  await vi.advanceTimersByTimeAsync(0);
  answer();
  await second;
  // The disconnect has to come before the second start. The other way round, it would remove the
  // account that the second attempt had just connected.
  expect(backend.paths).toEqual(['/api/v1/connect', '/api/v1/disconnect', '/api/v1/connect']);
  expect(seen).toMatchObject({ endings: ['cancelled', 'connected'], connected: [['w', 'gmail', 0]] });
});

test('a passing outage refuses the next attempt for two seconds without asking the backend', async () => {
  const { backend, connect } = setUp();
  backend.start = () => Response.json({ error: 'composio_temporarily_unavailable' }, { status: 503 });
  // At 0 ms the backend is asked and the 2000 ms pause begins; at 1000 ms the attempt is refused
  // locally; at 2100 ms the backend is asked again. That makes three failures from two requests.
  for (const wait of [0, 1000, 1100]) {
    await vi.advanceTimersByTimeAsync(wait);
    expect(await connect()).toMatchObject({ error: { category: 'provider_unavailable' } });
  }
  expect(backend.paths).toHaveLength(2);
});
