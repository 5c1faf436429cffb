import type { MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { TokenService } from '../account/token-service';
import { ApiError } from './api-error';

/** Keeps web pages out: a rebound DNS name shows in `Host`, and a cross-site call in `Origin`. */
export function requireOwnOrigin(port: number): MiddlewareHandler {
  const hosts = [`127.0.0.1:${port}`, `localhost:${port}`];
  return (c, next) => {
    const host = c.req.header('host') ?? '';
    const origin = c.req.header('origin');
    if (!hosts.includes(host) || (origin !== undefined && origin !== `http://${host}`)) {
      throw new ApiError(403, 'forbidden', 'This backend answers only the Ostral app on this machine.');
    }
    return next();
  };
}

/** `what` begins the sentence of the refusal: "A request". */
export function limitBody(mebibytes: number, what: string): MiddlewareHandler {
  return bodyLimit({
    maxSize: mebibytes * 1024 ** 2,
    onError: () => {
      throw new ApiError(413, 'too_large', `${what} can be at most ${mebibytes} MiB.`);
    },
  });
}

export function requireToken(tokens: TokenService): MiddlewareHandler {
  return async (c, next) => {
    // Clients of the Messages API may send their credential as a key instead.
    const token = c.req.header('authorization')?.match(/^Bearer (.+)$/i)?.[1] ?? c.req.header('x-api-key');
    if (!token || !(await tokens.verify(token))) {
      // The engine would ask for minutes.
      c.header('x-should-retry', 'false');
      throw new ApiError(401, 'unauthorized', 'Sign in to Ostral first.');
    }
    await next();
  };
}
