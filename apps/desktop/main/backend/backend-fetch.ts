/*
 * Sends requests to the backend under the signed-in user's token and traces them. The function
 * that `createBackendFetch` returns turns a path into a URL, opens a span and a timing step, and
 * leaves the request to `send`, which chooses by origin and `auth` whether headers and token are
 * added. A 401 leads to one further attempt with a refreshed token. Replies with an error status
 * are recorded and still returned, so callers must look at the status; what `send` throws is
 * recorded and passed on.
 */
import { type Span, SpanStatusCode } from '@opentelemetry/api';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { getMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { injectTraceContext } from '@ostral/shared/telemetry/propagation';
import { markSpanError } from '@ostral/shared/telemetry/record-error';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import { APP_VERSION } from '@ostral/shared/version';
import type { AuthProvider } from '../auth/auth-provider';
import { fetchWithAnswerDeadline } from './answer-deadline';
import { SignedOutError } from './signed-out-error';

export type { BackendFetch };

type TokenSource = Pick<AuthProvider, 'resolveCredential'>;

const ABSOLUTE_URL = /^https?:\/\//;

/**
 * Any resolution other than 'resolved' becomes undefined, and the caller decides what that means:
 * `send` throws on its first attempt, but hands back the 401 when a refresh yields nothing.
 */
export async function resolveJwt(
  authProvider: TokenSource,
  options?: Parameters<TokenSource['resolveCredential']>[0],
): Promise<string | undefined> {
  const resolution = await authProvider.resolveCredential(options);
  return resolution.type === 'resolved' ? resolution.jwt : undefined;
}

/**
 * Values set here replace headers of the same name from `init`. One that is empty or unprintable
 * is skipped, and then the caller's own header, if there is one, stays.
 */
function buildHeaders(init: RequestInit | undefined, jwt?: string): Headers {
  const context = getMainTelemetryContext();
  const headers = new Headers(init?.headers);
  const own = {
    Authorization: jwt && `Bearer ${jwt}`,
    'X-Device-Id': getDeviceId(),
    'X-App-Version': APP_VERSION,
    'X-Session-Id': context['session.id'],
    'X-Workspace-Id': context['workspace.id'],
    ...injectTraceContext(),
  };
  for (const [name, value] of Object.entries(own)) {
    // The ids come from pages, and one that no header can carry would fail every later call.
    if (value && /^[\x20-\x7e]+$/.test(value)) headers.set(name, value);
  }
  return headers;
}

/**
 * A 404 marks the span as failed; a 503 also records an exception.
 */
function recordServerError(span: Span, status: number, path: string): void {
  span.setAttribute('http.status_code', status);
  if (status >= 400) span.setStatus({ code: SpanStatusCode.ERROR, message: `HTTP ${status}` });
  if (status >= 500) span.recordException(new Error(`Backend returned ${status} for ${path}`));
}

export function createBackendFetch(authProvider: TokenSource, backendUrl: string): BackendFetch {
  async function send(span: Span, url: string, init: RequestInit | undefined, auth: boolean) {
    // The token and the identifying headers are for the backend alone.
    if (new URL(url).origin !== new URL(backendUrl).origin) return { response: await fetch(url, init) };

    const request = (jwt?: string) =>
      fetchWithAnswerDeadline(url, { ...init, headers: buildHeaders(init, jwt) });
    if (!auth) return { response: await request() };

    const jwt = await resolveJwt(authProvider);
    if (!jwt) throw new SignedOutError();
    const response = await request(jwt);
    if (response.status !== 401) return { response };

    span.addEvent('auth_retry', { 'http.original_status': 401 }).setAttribute('http.retry_count', 1);
    const freshJwt = await resolveJwt(authProvider, { forceRefresh: true, rejectedJwt: jwt });
    if (!freshJwt) return { response, retry: 'no_jwt' };
    // The refused reply is dropped only once there is a token to try again with: without one, the
    // line above returns it, and its body must still be readable.
    await response.body?.cancel();
    return { response: await request(freshJwt), retry: 'jwt_refreshed' };
  }

  return (path, init, { auth = true } = {}) => {
    const isAbsolute = ABSOLUTE_URL.test(path);
    const target = isAbsolute || path.startsWith('/') ? path : `/${path}`;
    const method = init?.method?.toUpperCase() ?? 'GET';
    // For 'items?page=2' the target is '/items?page=2' and the span path '/items', so span names
    // do not vary with the query.
    const spanPath = target.replace(/\?.*/s, '');
    // The query of an absolute URL may hold a signature.
    const tracedUrl = isAbsolute ? spanPath : target;
    const attributes = {
      'http.url.full': tracedUrl,
      'http.url': tracedUrl,
      'http.method': method,
      'device.id': getDeviceId(),
    };

    return getTracer().startActiveSpan(`HTTP ${method} ${spanPath}`, { attributes }, async (span) => {
      const step = startTurnSpan(`http.${method}`, undefined, { path: spanPath });
      try {
        const { response, ...outcome } = await send(
          span,
          isAbsolute ? path : backendUrl + target,
          init,
          auth,
        );
        recordServerError(span, response.status, spanPath);
        endTurnSpan(step, { status: response.status, ...outcome });
        return response;
      } catch (error) {
        markSpanError(span, error);
        failTurnSpan(step);
        throw error;
      } finally {
        span.end();
      }
    });
  };
}
