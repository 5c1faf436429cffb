/*
 * Builds the callback through which the engine asks for an OAuth token, and traces each call in a
 * span. Calls to one callback share the refresh in flight, while each waits for it on a timer of
 * its own.
 */
import type { Span } from '@opentelemetry/api';
import type { GetOAuthToken } from '@ostral/claude-agent-sdk/query';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { debug } from '../logging/debug';
import { agentTracer } from './agent-tracer';

const OAUTH_REFRESH_TIMEOUT_MS = 20_000;
const TIMED_OUT = Symbol('timed out');

interface CallbackOptions {
  sessionId?: string;
  connectionSlug?: string;
  timeoutMs?: number;
}

/** Lets the engine ask for a fresh token: one refresh at a time, bounded in time, and null for every problem. */
export function buildGetOAuthTokenCallback(
  refresh: () => Promise<string | null>,
  { sessionId, connectionSlug, timeoutMs = OAUTH_REFRESH_TIMEOUT_MS }: CallbackOptions = {},
): GetOAuthToken {
  // Cleared however the refresh settles, so that a failure is not handed to later calls.
  let inFlight: Promise<string | null> | undefined;

  async function awaitToken(span: Span): Promise<string | null> {
    const timeout = Promise.withResolvers<typeof TIMED_OUT>();
    // Resolves with a symbol instead of rejecting, which keeps a timeout apart from both a null
    // token and a failure.
    const timer = setTimeout(timeout.resolve, timeoutMs, TIMED_OUT);
    try {
      // Has to be read before the assignment below, after which it would be set for every call.
      if (inFlight) span.setAttribute('oauth.callback.coalesced', true);
      // A refresh that outlasts its caller goes on, and later calls join it.
      inFlight ??= refresh().finally(() => {
        inFlight = undefined;
      });
      // The race also handles a rejection that comes after the timeout, so it does not surface as
      // unhandled.
      const token = await Promise.race([inFlight, timeout.promise]);
      if (token === TIMED_OUT) {
        span.setAttributes({ 'oauth.callback.result': 'timeout', 'oauth.callback.timeout_ms': timeoutMs });
        debug(`[sdk.getOAuthToken] refresh timed out after ${timeoutMs}ms`);
        return null;
      }
      span.setAttributes({
        'oauth.callback.result': token ? 'success' : 'null',
        'oauth.callback.has_token': Boolean(token),
      });
      // An empty token becomes null as well, in line with the attributes above.
      return token || null;
    } catch (error) {
      const message = toErrorMessage(error);
      span.setAttributes({ 'oauth.callback.result': 'error', 'oauth.callback.error': message });
      span.recordException(error instanceof Error ? error : message);
      debug(`[sdk.getOAuthToken] refresh failed: ${message}`);
      return null;
    } finally {
      // A timer left running would hold the process open for up to `timeoutMs`.
      clearTimeout(timer);
    }
  }

  return async ({ signal }) => {
    const attributes = withoutUndefined({
      'session.id': sessionId,
      'connection.slug': connectionSlug,
      'oauth.callback.source': 'sdk_primitive',
    });
    const span = agentTracer().startSpan('sdk.oauth_token_refresh_callback', { attributes });
    if (signal.aborted) span.setAttribute('oauth.callback.result', 'aborted');
    // A call that is already aborted neither starts a refresh nor joins one.
    const token = signal.aborted ? null : await awaitToken(span);
    span.end();
    return token;
  };
}
