import { sleep } from '@ostral/core/async/delay';
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { Family } from '../family';
import { ApiError } from '../http/api-error';
import { forward } from '../http/forward';
import type { Upstream } from '../upstreams';

const ENDPOINTS = ['/v1/messages', '/v1/messages/count_tokens', '/v1/models', '/v1/models/:model'];
const PREFIX = /^(\/minimax)?(\/sess\/[^/]+)?/;

const PAUSES_MS = [500, 1000, 2000, 4000];
const ANSWER_WAIT_MS = 2000;

const NO_KEY =
  'No Anthropic API key is stored. Sign out of Ostral, sign in again and enter your key on the sign-in page.';

/** Callers are clients of the Messages API, so failures take its shape and not the backend's envelope. */
function answerModelError(c: Context, status: ContentfulStatusCode, type: string, message: string): Response {
  return c.json({ type: 'error', error: { type, message } }, status);
}

async function answers(url: string): Promise<boolean> {
  const answer = fetch(url, { method: 'HEAD', redirect: 'error' }).catch(() => undefined);
  return (await withDeadline(answer, ANSWER_WAIT_MS)) !== undefined;
}

/** Bridges a hiccup of the line, such as that of a machine which has just woken. */
async function isBackSoon(url: string): Promise<boolean> {
  for (const pause of PAUSES_MS) {
    await sleep(pause);
    if (await answers(url)) return true;
  }
  return false;
}

function proxyTo(resolveUpstream: () => Upstream) {
  return async (c: Context): Promise<Response> => {
    let upstream: Upstream;
    try {
      upstream = resolveUpstream();
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      c.header('x-should-retry', 'false');
      return answerModelError(c, 401, 'authentication_error', error.message);
    }
    const { pathname, search } = new URL(c.req.url);
    const target = upstream.url + pathname.replace(PREFIX, '') + search;
    return forward(c, target, upstream.key ? { 'x-api-key': upstream.key } : {}).then(
      // Gateways leave this out, and the engine would offer a refused key again for minutes.
      (answer) => answer.passOn(answer.status === 401 ? { 'x-should-retry': 'false' } : undefined),
      async () => {
        // The engine would go on for three minutes.
        if (!(await isBackSoon(upstream.url))) c.header('x-should-retry', 'false');
        // The application tells a dead line from a provider's trouble by the word "network".
        const message = `Could not reach ${new URL(upstream.url).host}. Check your network connection.`;
        return answerModelError(c, 502, 'api_error', message);
      },
    );
  };
}

export const modelProxyFamily: Family = {
  name: 'model-proxy',
  routes(app, { accounts, upstreams }) {
    const claude = proxyTo(() => {
      const access = accounts.modelAccess();
      if (!access) throw new ApiError(401, 'no_key', NO_KEY);
      return { url: access.baseUrl, key: access.apiKey };
    });
    const minimax = proxyTo(() => upstreams.require('minimax', 'MiniMax'));

    for (const endpoint of ENDPOINTS) {
      for (const path of [endpoint, `/sess/:session${endpoint}`]) {
        app.on(['GET', 'POST'], path, claude);
        app.on(['GET', 'POST'], `/minimax${path}`, minimax);
      }
    }
  },
};
