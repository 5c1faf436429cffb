import type { LookupAddress } from 'node:dns';
import { lookup } from 'node:dns/promises';
import { get as httpGet, type IncomingMessage } from 'node:http';
import { get as httpsGet } from 'node:https';
import type { LookupFunction } from 'node:net';
import { APP_VERSION } from '../../version';
import { assertPublicHost, assertSafeUrl, bareHost } from './safe-url';

const MAX_REDIRECTS = 20;
const REDIRECT_STATUSES = new Set<number | undefined>([301, 302, 303, 307, 308]);

export interface DownloadNetwork {
  resolve(host: string): Promise<LookupAddress[]>;
  /**
   * One GET, which follows no redirect and connects to none but the given addresses. It fails, and so does reading
   * the answer, when the server is silent for so long.
   */
  get(url: URL, addresses: LookupAddress[], silenceMs?: number): Promise<IncomingMessage>;
}

export const SYSTEM_NETWORK: DownloadNetwork = {
  resolve: (host) => lookup(host, { all: true }),
  get(url, addresses, silenceMs) {
    // Resolving the name again could give another address than the ones that were checked.
    const pinned: LookupFunction = (_host, _options, answer) => answer(null, addresses);
    const headers = { accept: '*/*', 'accept-encoding': 'identity', 'user-agent': `Ostral/${APP_VERSION}` };
    const options = { lookup: pinned, autoSelectFamily: true, agent: false, headers, timeout: silenceMs };
    const get = url.protocol === 'https:' ? httpsGet : httpGet;
    return new Promise((resolve, reject) => {
      let response: IncomingMessage | undefined;
      const request = get(url, options, (answer) => {
        response = answer;
        resolve(answer);
      });
      request.on('error', reject);
      request.on('timeout', () => (response ?? request).destroy(new Error('The server has gone silent')));
    });
  },
};

/**
 * Fetches an address that the agent chose, refusing at every hop one that resolves into the user's own machine or
 * network. Answers the last response whatever its status; the caller reads or destroys it.
 */
export async function fetchPublicUrl(
  raw: string,
  { silenceMs, network = SYSTEM_NETWORK }: { silenceMs?: number; network?: DownloadNetwork } = {},
): Promise<{ url: URL; response: IncomingMessage }> {
  let url = assertSafeUrl(raw);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const addresses = await network.resolve(bareHost(url));
    for (const { address } of addresses) assertPublicHost(address);

    const response = await network.get(url, addresses, silenceMs);
    const { location } = response.headers;
    if (!location || !REDIRECT_STATUSES.has(response.statusCode)) return { url, response };
    response.destroy();
    url = assertSafeUrl(new URL(location, url).href);
  }
  throw new Error('Too many redirects');
}
