import dns, { type LookupAddress } from 'node:dns';
import { get as httpGet, type IncomingMessage } from 'node:http';
import { get as httpsGet } from 'node:https';
import type { LookupFunction } from 'node:net';
import { APP_VERSION } from '../../version';
import { assertPublicHost, assertSafeUrl, bareHost } from './safe-url';

const MAX_REDIRECTS = 20;
const REDIRECT_STATUSES = new Set<number | undefined>([301, 302, 303, 307, 308]);

export interface DownloadNetwork {
  /** No address for an unknown name: behind a proxy, only the proxy may know it. */
  resolve(host: string): Promise<LookupAddress[]>;
  /**
   * One GET, which follows no redirect and connects to none but the given addresses. It fails, and so does reading
   * the answer, when the server is silent for so long.
   */
  get(url: URL, addresses: LookupAddress[], silenceMs?: number): Promise<IncomingMessage>;
}

export const SYSTEM_NETWORK: DownloadNetwork = {
  resolve: (host) => dns.promises.lookup(host, { all: true }).catch(() => []),
  get(url, addresses, silenceMs) {
    const target = bareHost(url);
    // Resolving the name again could give another address than the ones that were checked.
    const pinned: LookupFunction = (host, options, answer) => {
      const isProxy = host !== target;
      if (isProxy) dns.lookup(host, options, answer);
      else answer(addresses.length > 0 ? null : new Error(`There is no address for ${host}`), addresses);
    };
    const headers = {
      accept: '*/*',
      'accept-encoding': 'identity',
      connection: 'close',
      'user-agent': `Ostral/${APP_VERSION}`,
    };
    const options = { lookup: pinned, autoSelectFamily: true, headers, timeout: silenceMs };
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
