/*
 * Wraps a fetch for probing MCP URLs that nobody has vetted yet. It follows redirects itself, so
 * that each new URL goes through evaluateAutomatedUrlSafety before a request is sent there.
 * Timeouts, refused URLs and oversized bodies each have an error class, and an oversized body is
 * also reported through `onOversized`.
 */
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { limitResponseBody } from '@ostral/shared/mcp/limit-response-body';
import { withTimeout } from '@ostral/shared/mcp/with-timeout';
import { evaluateAutomatedUrlSafety, type Lookup } from './url-safety';

/**
 * Applies to each hop separately, so a chain of four requests can wait up to 20 seconds.
 */
const DISCOVERY_FETCH_TIMEOUT_MS = 5000;
const MAX_DISCOVERY_REDIRECTS = 3;
const MAX_DISCOVERY_RESPONSE_BYTES = 512 * 1024;

export interface DiscoveryNetwork {
  fetch: FetchLike;
  lookup: Lookup;
}

export class McpDiscoveryTimeoutError extends Error {
  override readonly name = 'McpDiscoveryTimeoutError';
  constructor(ms: number) {
    super(`MCP discovery timed out after ${ms}ms`);
  }
}

class McpDiscoveryResponseTooLargeError extends Error {
  override readonly name = 'McpDiscoveryResponseTooLargeError';
  constructor(readonly limitBytes: number) {
    super(`MCP discovery response exceeded ${limitBytes} bytes`);
  }
}

class McpDiscoveryUnsafeUrlError extends Error {
  override readonly name = 'McpDiscoveryUnsafeUrlError';
}

/** A fetch that vets every request and redirect, sends no credentials and reads only so much. */
export function createHostedMcpDiscoveryFetch(
  { fetch, lookup }: DiscoveryNetwork,
  onOversized: (error: Error) => void,
): FetchLike {
  async function assertSafe(url: URL, lead = ''): Promise<void> {
    const safety = await evaluateAutomatedUrlSafety(url, { lookup });
    if (!safety.ok) throw new McpDiscoveryUnsafeUrlError(lead + safety.message);
  }

  function tooLarge(): Error {
    const error = new McpDiscoveryResponseTooLargeError(MAX_DISCOVERY_RESPONSE_BYTES);
    onOversized(error);
    return error;
  }

  return async (target, init) => {
    const method = init?.method?.toUpperCase() ?? 'GET';
    const headers = new Headers(init?.headers);
    // Removed once, before the loop, so they are missing from the first request as well as from
    // those after a redirect.
    for (const name of ['authorization', 'cookie', 'proxy-authorization']) headers.delete(name);
    let url = new URL(target);
    await assertSafe(url);

    for (let redirects = 0; ; redirects++) {
      // With `redirect: 'manual'` the 3xx response arrives here. Automatic following would contact
      // the target before it was checked.
      const response = await withTimeout(
        fetch(url, { ...init, method, headers, credentials: 'omit', redirect: 'manual' }),
        DISCOVERY_FETCH_TIMEOUT_MS,
        (ms) => new McpDiscoveryTimeoutError(ms),
      );
      if (response.status < 300 || response.status > 399)
        return limitResponseBody(response, MAX_DISCOVERY_RESPONSE_BYTES, tooLarge);

      const location = response.headers.get('location');
      // The body of a redirect is not read; cancelling releases it, and an error in doing so does
      // not matter.
      response.body?.cancel().catch(() => undefined);
      if (!location)
        throw new McpDiscoveryUnsafeUrlError('Hosted MCP endpoint redirected without a Location header.');
      // Redirects at counts 0, 1 and 2 are followed and the one at 3 is refused, so at most four
      // requests are sent.
      if (redirects >= MAX_DISCOVERY_REDIRECTS)
        throw new McpDiscoveryUnsafeUrlError('Hosted MCP endpoint exceeded Ostral redirect limits.');
      // A relative Location such as `/mcp` is resolved against the URL of the current hop, not the
      // first one.
      url = new URL(location, url);
      await assertSafe(url, 'Redirect target rejected: ');
      // A POST is not sent again to another address. The target is checked first, so an unsafe one
      // is reported as such for this method too.
      if (method !== 'GET' && method !== 'HEAD')
        throw new McpDiscoveryUnsafeUrlError('Hosted MCP endpoint redirected during a protocol request.');
    }
  };
}
