import {
  type ClientRequest,
  request as httpRequest,
  type IncomingHttpHeaders,
  type IncomingMessage,
} from 'node:http';
import { request as httpsRequest } from 'node:https';
import { pipeline } from 'node:stream';
import { TLSSocket } from 'node:tls';
import type { HttpBindings } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context } from 'hono';

const CONNECT_LIMIT_MS = 10_000;
const SILENCE_LIMIT_MS = 300_000;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);

// What concerns only the connection, and everything that identifies the caller to this backend.
const WITHHELD_FROM_UPSTREAM =
  /^(host|connection|keep-alive|trailer|upgrade|expect|authorization|x-api-key|cookie|origin|baggage|traceparent|tracestate|x-(session|workspace)-id|x-(device|machine|ostral)-.*)$/;
const WITHHELD_FROM_CALLER = /^(connection|keep-alive|trailer|transfer-encoding|set-cookie)$/;

/** An upstream's answer whose body is still unread. It must be either passed on or discarded. */
export interface UpstreamAnswer {
  status: number;
  /** Streams it to the caller, with these headers where it has none of the name. A route returns the result as it is. */
  passOn(defaults?: Record<string, string>): Response;
  discard(): void;
}

function without(headers: IncomingHttpHeaders, withheld: RegExp): IncomingHttpHeaders {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !withheld.test(name)));
}

/** A socket's own time-out cannot tell a stalled TLS handshake from a model that is thinking. */
function limitConnecting(call: ClientRequest): void {
  const timer = setTimeout(() => {
    call.destroy();
    // Until a proxy has let it through, a request has no socket, and does not report its own end.
    if (!call.socket) call.emit('error', new Error('The proxy did not answer'));
  }, CONNECT_LIMIT_MS);
  const stop = () => clearTimeout(timer);
  call.once('close', stop).once('socket', (socket) => {
    if (socket.connecting) socket.once(socket instanceof TLSSocket ? 'secureConnect' : 'connect', stop);
    else stop();
  });
}

/** Errors after the answer has begun are ignored here: the answer reports them itself, unless it was already whole. */
function answerTo(call: ClientRequest): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    call.once('response', resolve).on('error', reject);
    call.once('close', () => reject(new Error('The connection closed without an answer')));
  });
}

/**
 * Passes a request on with the upstream's own credentials. Bodies flow through untouched in both directions, as a
 * model's request holds the whole conversation. The upstream call ends when the caller goes away. Rejects when the
 * upstream cannot be reached.
 */
export async function forward(
  { req, env: { incoming, outgoing } }: Context<{ Bindings: HttpBindings }>,
  target: string,
  credentials: Record<string, string>,
  replacedBody?: string,
): Promise<UpstreamAnswer> {
  // Once a route has looked at the body, it can only be had from memory.
  const body = replacedBody ?? (incoming.readableEnded ? Buffer.from(await req.arrayBuffer()) : undefined);
  if (outgoing.closed) throw new Error('The caller has gone away');
  const url = new URL(target);
  const call = (url.protocol === 'https:' ? httpsRequest : httpRequest)(url, {
    method: incoming.method,
    headers: {
      ...without(incoming.headers, WITHHELD_FROM_UPSTREAM),
      // Headers trims the line break that a key read from a file may end in.
      ...Object.fromEntries(new Headers(credentials)),
    },
    timeout: SILENCE_LIMIT_MS,
  });
  limitConnecting(call);
  const hangUp = () => call.destroy();
  call.once('timeout', hangUp);
  outgoing.once('close', hangUp);

  if (body === undefined) {
    incoming.pipe(call);
  } else {
    call.removeHeader('transfer-encoding');
    call.setHeader('content-length', Buffer.byteLength(body)).end(body);
  }

  const answer = await answerTo(call);
  const status = answer.statusCode;
  // A caller that followed a redirect could carry its token to another host.
  if (!status || REDIRECTS.has(status)) {
    hangUp();
    throw new Error(`${url.host} answered with a redirect`);
  }
  return {
    status,
    discard: hangUp,
    passOn(defaults) {
      const headers = { ...defaults, ...without(answer.headers, WITHHELD_FROM_CALLER) };
      outgoing.writeHead(status, headers).flushHeaders();
      // When either side breaks, the other is cut off too, so that half an answer cannot pass for a whole one.
      pipeline(answer, outgoing, () => {});
      return RESPONSE_ALREADY_SENT;
    },
  };
}
