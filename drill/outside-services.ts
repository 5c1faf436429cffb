import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';

/** So short that the application renews a token before it uses it. */
const FIRST_TOKEN_SECONDS = 60;

/** One stand-in for the backend's upstreams, the phone service and the subscription's token endpoint. */
export async function startOutsideServices(newSecret: (prefix: string) => string) {
  const keys = new Set<string>();
  const grants: { access_token: string; refresh_token: string; expires_in: number }[] = [];
  let isRefusing = false;

  function grant() {
    const tokens = {
      access_token: newSecret('sk-ant-oat01-'),
      refresh_token: newSecret('sk-ant-ort01-'),
      expires_in: grants.length === 0 ? FIRST_TOKEN_SECONDS : 3600,
    };
    grants.push(tokens);
    return tokens;
  }

  const answers: Record<string, () => object> = {
    '/transcribe': () => ({ text: 'Hello' }),
    '/generate': () => ({ images: [{ url: `${server.url}/picture` }] }),
    '/picture': () => ({}),
    '/v1/twitter/user-tweets': () => ({ output: { tweets: [] } }),
    '/call/1': () => ({ id: '1', callId: '1', status: 'ended' }),
    '/phone-number': () => [{ id: 'number' }],
    '/assistant': () => [{ id: 'assistant' }],
    '/v1/oauth/token': grant,
  };

  const server = await startLoopbackServer(({ url = '/', headers }, response) => {
    const key = headers.authorization?.replace('Bearer ', '');
    if (key) keys.add(key);
    const send = (status: number, body: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
    const answer = answers[new URL(url, 'http://localhost').pathname];
    if (isRefusing) send(400, { message: `The key ${key} has no credit left` });
    else if (answer) send(200, answer());
    else send(404, {});
  });

  return {
    url: server.url,
    /** The bearer tokens that it was sent. */
    keys,
    grants,
    env: {
      OSTRAL_CLAUDE_OAUTH_CLIENT_ID: 'drill',
      OSTRAL_CLAUDE_OAUTH_WEB_URL: server.url,
      OSTRAL_CLAUDE_OAUTH_PLATFORM_URL: server.url,
      OSTRAL_CLAUDE_OAUTH_CONSOLE_URL: server.url,
      // An engine with a subscription's token may call its maker. This server opens no tunnel.
      HTTPS_PROXY: server.url,
      NO_PROXY: '127.0.0.1,localhost',
    },
    /** Some addresses are no setting, so the main process's requests to any HTTPS host are turned here. */
    takeRequestsOf: (app: RunningApp) =>
      app.inMain((_context, standIn: string) => {
        const send = globalThis.fetch;
        globalThis.fetch = (input, init) =>
          send(input instanceof Request ? input : String(input).replace(/^https:\/\/[^/]+/, standIn), init);
      }, server.url),
    /** Refuses every request while `work` runs, and quotes its key as a careless service would. */
    async refusing<Result>(work: () => Promise<Result>): Promise<Result> {
      isRefusing = true;
      try {
        return await work();
      } finally {
        isRefusing = false;
      }
    },
    [Symbol.asyncDispose]: server.close,
  };
}
