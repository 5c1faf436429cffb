import { isLostAnswer } from '@ostral/core/errors/lost-answer';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import type { Context } from 'hono';
import type { Upstream } from '../upstreams';
import { ApiError } from './api-error';

const MAX_DETAIL_LENGTH = 300;

interface UpstreamRequest {
  /** Names the service in errors: "The speech service". */
  service: string;
  path?: string;
  /** Sent as a form or as JSON. Without it the request is a GET. */
  body?: object;
  timeoutMs: number;
}

/** The JSON that an outside service answers to a request with its key as a bearer token. */
export async function askUpstream(
  c: Context,
  { url, key }: Upstream,
  { service, path = '', body, timeoutMs }: UpstreamRequest,
): Promise<unknown> {
  const isJson = body !== undefined && !(body instanceof FormData);
  const deadline = AbortSignal.timeout(timeoutMs);
  let answer: Response;
  let text: string;
  try {
    answer = await fetch(url + path, {
      method: body ? 'POST' : 'GET',
      body: body instanceof FormData ? body : JSON.stringify(body),
      headers: {
        ...(key && { Authorization: `Bearer ${key}` }),
        ...(isJson && { 'Content-Type': 'application/json' }),
      },
      // A redirect could carry the key to another host.
      redirect: 'error',
      signal: AbortSignal.any([c.req.raw.signal, deadline]),
    });
    text = await answer.text();
  } catch (error) {
    if (deadline.aborted)
      throw new ApiError(504, 'upstream_timeout', `${service} did not answer within ${timeoutMs / 1000}s.`);
    // The status of a time-out, here and below, where the service may have done what it was asked.
    if (isLostAnswer(error))
      throw new ApiError(
        504,
        'upstream_connection_lost',
        `${service} broke the connection before it answered.`,
      );
    throw new ApiError(
      502,
      'upstream_unreachable',
      `${service} did not answer. Check its address in the backend's settings.json.`,
    );
  }
  // Never the upstream's own status: the app would take a 401 for the end of its sign-in.
  if (!answer.ok) {
    const detail = (key ? text.replaceAll(key, '[key]') : text).slice(0, MAX_DETAIL_LENGTH);
    throw new ApiError(
      answer.status < 500 ? 502 : 504,
      'upstream_failed',
      `${service} answered ${answer.status}: ${detail}`,
    );
  }
  const data = tryParseJson(text);
  if (data === undefined) throw new ApiError(504, 'upstream_failed', `${service} did not answer with JSON.`);
  return data;
}
