/*
 * Binds, closes and probes HTTP servers on the loopback addresses. A port counts as free only if a
 * trial server can be bound to it on IPv4 and, where the machine has it, on IPv6. The real
 * listener and the search for a free port both rely on that trial, and failures to listen come out
 * as one error type that names the port and address.
 */
import { once } from 'node:events';
import { createServer, get, type RequestListener, type Server } from 'node:http';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';

type ListenerPurpose = 'app-return' | 'local-mcp-oauth';

const PROBE_TIMEOUT_MS = 750;
const FREE_PORT_ATTEMPTS = 20;
/**
 * Codes that mean the machine has no usable IPv6 loopback, as opposed to a port that is taken.
 */
const NO_IPV6_CODES = new Set<string | undefined>(['EADDRNOTAVAIL', 'EAFNOSUPPORT']);

export class BrowserReturnPortUnavailableError extends Error {
  override readonly name = 'BrowserReturnPortUnavailableError';
  readonly detail: string;

  constructor(
    readonly purpose: ListenerPurpose,
    readonly port: number,
    readonly host: string,
    cause: unknown,
  ) {
    super(
      `${purpose === 'app-return' ? 'Browser' : 'Local MCP OAuth'} callback port ${port} is unavailable`,
      { cause },
    );
    this.detail = toErrorMessage(cause);
  }
}

async function bind(port: number, host: string, listener?: RequestListener): Promise<Server> {
  const server = createServer(listener).listen(port, host);
  // Rejects if the server emits an error first, which is how a taken port reaches the caller.
  await once(server, 'listening');
  return server;
}

export async function closeListener(server: Server): Promise<void> {
  // Closing a server that is not running would report an error, so this makes a second close
  // harmless.
  if (!server.listening) return;
  const closed = once(server.close(), 'close');
  // Browsers keep spare connections open, which would hold up the quit.
  server.closeAllConnections();
  await closed;
}

/** A browser may resolve "localhost" to either address, so another program must hold neither. */
async function findTakenAddress(port: number): Promise<string | undefined> {
  for (const address of ['127.0.0.1', '::1']) {
    try {
      await closeListener(await bind(port, address));
    } catch (error) {
      if (address !== '::1' || !NO_IPV6_CODES.has(getErrorCode(error))) return address;
    }
  }
  return undefined;
}

export async function isPortFree(port: number): Promise<boolean> {
  return (await findTakenAddress(port)) === undefined;
}

export async function listenOnLoopback(
  purpose: ListenerPurpose,
  port: number,
  host: string,
  listener: RequestListener,
): Promise<Server> {
  const taken = await findTakenAddress(port);
  if (taken)
    throw new BrowserReturnPortUnavailableError(
      purpose,
      port,
      taken,
      `Port ${port} is already in use on ${taken}`,
    );
  // Another program can take the port between the trial and this bind, so the same error type is
  // raised here too.
  return bind(port, host, listener).catch((error) => {
    throw new BrowserReturnPortUnavailableError(purpose, port, host, error);
  });
}

export function probeLoopback(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    // No agent means a fresh connection for each probe. A timeout aborts the request and arrives
    // as an error, which gives false.
    get({ host: '127.0.0.1', port, path: '/health', agent: false, signal }, (response) => {
      response.resume();
      resolve(response.statusCode === 204);
    }).on('error', () => resolve(false));
  });
}

export async function findFreePort(reserved: number[] = []): Promise<number> {
  for (let attempt = 0; attempt < FREE_PORT_ATTEMPTS; attempt++) {
    // Port 0 lets the system choose. The server must be closed before the port is tried on both
    // addresses, or it would block its own check.
    const server = await bind(0, '127.0.0.1');
    const address = server.address();
    await closeListener(server);
    if (!address || typeof address === 'string') throw new Error('Unable to determine free port');
    if (!reserved.includes(address.port) && (await isPortFree(address.port))) return address.port;
  }
  throw new Error('Unable to find a free Local MCP OAuth callback port');
}
