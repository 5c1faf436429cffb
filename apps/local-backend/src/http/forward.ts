import type { Context } from 'hono';

// Hop-by-hop headers, those that fetch recomputes, and everything that identifies the caller to this backend.
const WITHHELD_FROM_UPSTREAM =
  /^(host|connection|keep-alive|transfer-encoding|upgrade|expect|content-length|accept-encoding|authorization|x-api-key|cookie|origin|baggage|traceparent|tracestate|x-(session|workspace)-id|x-(device|machine|ostral)-.*)$/;
// Fetch has already decoded the body, so its length and encoding no longer hold.
const WITHHELD_FROM_CALLER =
  /^(connection|keep-alive|transfer-encoding|content-length|content-encoding|set-cookie)$/;

function without(headers: Headers, withheld: RegExp): Headers {
  return new Headers([...headers].filter(([name]) => !withheld.test(name)));
}

/**
 * Passes a request on with the upstream's own credentials and streams the answer back, status included.
 * The upstream call ends when the caller goes away. Rejects when the upstream cannot be reached.
 */
export async function forward(
  c: Context,
  target: string,
  credentials: Record<string, string>,
  replacedBody?: string,
): Promise<Response> {
  const { method, signal, headers: received } = c.req.raw;
  const headers = without(received, WITHHELD_FROM_UPSTREAM);
  for (const [name, value] of Object.entries(credentials)) headers.set(name, value);
  const body =
    method === 'GET' || method === 'HEAD' ? undefined : (replacedBody ?? (await c.req.arrayBuffer()));
  // A redirect could carry the credentials to another host. With no window either, fetch does not copy the body.
  const answer = await fetch(target, { method, headers, body, signal, redirect: 'error', window: null });
  return new Response(answer.body, {
    status: answer.status,
    headers: without(answer.headers, WITHHELD_FROM_CALLER),
  });
}
