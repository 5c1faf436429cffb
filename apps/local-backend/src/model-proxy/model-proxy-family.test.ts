/*
 * Exercises the model proxy over real loopback connections, with a signed-in backend between the
 * test and an upstream. The upstream is either a scripted model, where the test looks at what
 * arrived, or a bare request listener, where it needs exact control over how an answer ends. The
 * cases cover streaming, credentials, retry hints, broken connections and time limits.
 */
import { once } from 'node:events';
import { type RequestListener, setGlobalProxyFromEnv } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { gzipSync } from 'node:zlib';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { apiError, SCRIPTED_API_KEY, stall, startScriptedModel, text } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';

const STEP = { model: 'm', stream: true, tools: [{ name: 'Read' }], messages: [] };

async function setUp() {
  const model = await startScriptedModel({ apiKey: SCRIPTED_API_KEY });
  onTestFinished(() => model.close());
  const backend = await startSignedInBackend({ model: { baseUrl: model.url, apiKey: SCRIPTED_API_KEY } });
  return { model, backend };
}

/**
 * Starts an upstream that answers with the given listener, puts a new backend in front of it and
 * sends one request. The listener also gets the proxy's HEAD probes, which follow when the first
 * attempt fails.
 */
async function callThrough(answer: RequestListener, body: object = STEP): Promise<Response> {
  const upstream = await startLoopbackServer(answer);
  onTestFinished(() => upstream.close());
  const backend = await startSignedInBackend({ model: { baseUrl: upstream.url, apiKey: SCRIPTED_API_KEY } });
  return backend.send('POST', '/v1/messages', body);
}

test("streams as it arrives, swaps the owner's token for the key, and hangs up with the caller", async () => {
  const { model, backend } = await setUp();
  // The stall keeps the answer open after its first words, so the loop below can see them only if
  // the proxy passes chunks on before the answer is complete.
  model.script([text('first words'), stall()]);
  const answer = await backend.send('POST', '/sess/chat-1/v1/messages?beta=true', STEP);

  let received = '';
  for await (const chunk of answer.body!.pipeThrough(new TextDecoderStream())) {
    received += chunk;
    // Leaving the loop cancels the body, which is how the caller hangs up here.
    if (received.includes('first words')) break;
  }
  const request = model.turns[0]!;
  expect(request.path).toBe('/v1/messages');
  expect(request.headers.authorization).toBeUndefined();
  // Resolves only when the upstream side is closed too. If the proxy kept that request running,
  // the test would time out here.
  await request.closed;
});

test("passes the upstream's errors through, and bridges only a short break of the line", async () => {
  const { model, backend } = await setUp();
  model.script(apiError(429, 'rate_limit_error', 'Slow down', { 'retry-after': '7' }));
  const limited = await backend.send('POST', '/v1/messages', STEP);
  expect([limited.status, limited.headers.get('retry-after')]).toEqual([429, '7']);

  // With the model gone, each probe fails as well. The proxy goes through its pauses of 500, 1000,
  // 2000 and 4000 ms, so this step takes at least 7.5 real seconds before the 502 tells the caller
  // not to retry.
  await model.close();
  const lost = await backend.fetch('/v1/models');
  expect([lost.status, lost.headers.get('x-should-retry')]).toEqual([502, 'false']);

  // The request itself is cut off, but the HEAD probe after the first 500 ms pause gets an answer.
  // The line then counts as back, and the 502 carries no retry hint.
  const hiccup = await callThrough(({ method }, response) => {
    if (method === 'HEAD') response.end();
    else response.destroy();
  });
  expect([hiccup.status, hiccup.headers.get('x-should-retry')]).toEqual([502, null]);
});

test('the engine does not offer a refused key, or an ended sign-in, again and again', async () => {
  const refused = await callThrough((_, response) => response.writeHead(401).end());
  const { backend } = await setUp();
  // Plain fetch sends no token, so this 401 comes from the backend's own token check and not from
  // an upstream.
  const signedOut = await fetch(`${backend.url}/v1/messages`, { method: 'POST' });
  for (const { status, headers } of [refused, signedOut])
    expect([status, headers.get('x-should-retry')]).toEqual([401, 'false']);
});

test('a key is sent without the line break that it ends in', async () => {
  const { model, backend } = await setUp();
  // Stored directly through the account store, past the sign-in page. A line break is not allowed
  // in a header value, so the key could not be sent with it.
  backend.context.accounts.setModelAccess({ baseUrl: model.url, apiKey: `${SCRIPTED_API_KEY}\r\n` });
  await backend.send('POST', '/v1/messages', STEP);
  expect(model.requests[0]?.headers['x-api-key']).toBe(SCRIPTED_API_KEY);
});

test('a long request and a compressed answer arrive whole', async () => {
  // Each ü takes two bytes in UTF-8, so the text alone is 2 MiB and has to cross the proxy in many
  // chunks.
  const conversation = { messages: 'ü'.repeat(2 ** 20) };
  const answer = await callThrough(async (request, response) => {
    const echo = gzipSync(await readBody(request));
    // The content-length counts the compressed bytes. Had the proxy unpacked the body and kept
    // these headers, the length and encoding would no longer fit what follows.
    response.writeHead(200, { 'content-encoding': 'gzip', 'content-length': echo.length }).end(echo);
  }, conversation);
  expect(await answer.json()).toEqual(conversation);
});

test('an answer that breaks off does not pass for a whole one', async () => {
  // Without a content-length the answer is chunked, and destroying the socket leaves out the
  // closing chunk. The caller must see an error and not the text "half" as a complete answer.
  const answer = await callThrough((_, response) => response.write('half', () => response.destroy()));
  await expect(answer.text()).rejects.toThrow();
});

test('a whole answer stays whole when its connection fails afterwards', async () => {
  // Written to the raw socket to control each byte: a chunk of 5 bytes, the closing chunk of size
  // 0, then junk that is no valid HTTP. The failure comes after the end of the answer and must not
  // spoil it.
  const answer = await callThrough(({ socket }) =>
    socket.end('HTTP/1.1 200 OK\r\ntransfer-encoding: chunked\r\n\r\n5\r\nwhole\r\n0\r\n\r\njunk'),
  );
  expect(await answer.text()).toBe('whole');
});

test.each([
  ['a redirect', 307, { location: '/elsewhere' }],
  ['a change of protocol', 101, { connection: 'upgrade', upgrade: 'websocket' }],
])('%s is neither followed nor passed on', async (_, status, headers) => {
  const answer = await callThrough((_, response) => response.writeHead(status, headers).end());
  expect([answer.status, answer.headers.get('location')]).toEqual([502, null]);
});

test.each(['an upstream that stalls in the TLS handshake', 'a proxy that does not answer'])(
  '%s is given up within seconds',
  async (stalled) => {
    // A bare TCP server that accepts connections and never writes, so a TLS handshake or a proxy's
    // CONNECT waits without an answer.
    const server = createServer().listen(0, '127.0.0.1');
    onTestFinished(() => void server.close());
    await once(server, 'listening');
    const address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
    let baseUrl = `https://${address}`;
    if (stalled.startsWith('a proxy')) {
      baseUrl = 'https://provider.example';
      // setGlobalProxyFromEnv returns the function that restores the old setting, which is run
      // when the test ends. The no_proxy entry keeps the test's own calls to the backend off the
      // stalled proxy.
      onTestFinished(setGlobalProxyFromEnv({ https_proxy: `http://${address}`, no_proxy: '127.0.0.1' }));
    }
    const backend = await startSignedInBackend({ model: { baseUrl, apiKey: SCRIPTED_API_KEY } });
    // Faked only after the backend has started, and limited to these two functions, so that
    // sockets and setImmediate go on in real time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());

    const answer = backend.send('POST', '/v1/messages', STEP);
    await once(server, 'connection');
    const settled = vi.fn();
    void answer.then(settled, settled);
    // Time moves on by one second per round, and the setImmediate lets real socket events in
    // between. A single big jump would miss timers that are set only after such an event.
    while (settled.mock.calls.length === 0) {
      await vi.advanceTimersByTimeAsync(1000);
      await new Promise(setImmediate);
    }
    expect((await answer).status).toBe(502);
  },
);

test.each([
  ['/v1/messages', /sign-in page/],
  ['/minimax/sess/chat-1/v1/messages', /settings\.json/],
])('%s says where to set its missing key', async (path, hint) => {
  const answer = await (await startSignedInBackend()).send('POST', path, STEP);
  expect(await answer.json()).toMatchObject({
    error: { type: 'authentication_error', message: expect.stringMatching(hint) },
  });
});
