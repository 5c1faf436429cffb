import type { BackendEnvelope } from '@ostral/core/account/backend-envelope';
import type { z } from 'zod';
import { readBackendEnvelope } from './backend-envelope';
import type { BackendFetch } from './backend-fetch';

const SLOW_REQUEST_TIMEOUT_MS = 5 * 60_000;

type PathParams = Record<string, string>;
type Query = Record<string, string | null | undefined>;

interface CallOptions {
  params?: PathParams;
  query?: Query;
  body?: unknown;
}

/** `schema` describes the reply's `data`; pass `z.unknown()` when it is not read. */
type Call = <Data>(
  template: string,
  schema: z.ZodType<Data>,
  options?: CallOptions,
) => Promise<BackendEnvelope<Data>>;

/** Failures of the fetch itself (no sign-in, no network) are thrown; everything else is an envelope. */
export type ApiClient = Record<'get' | 'put' | 'post' | 'patch' | 'delete', Call>;

/** Fills the {placeholders} of a path and appends the query values that are set. */
export function buildUrl(template: string, params: PathParams = {}, query: Query = {}): string {
  let path = template;
  for (const [key, value] of Object.entries(params)) {
    // URL parsing would resolve these, encoded or not, and so address another endpoint.
    if (value === '.' || value === '..') throw new Error(`Invalid ${key}: ${value}`);
    path = path.replace(`{${key}}`, encodeURIComponent(value));
  }
  const search = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) {
    if (value !== undefined && value !== null) search.append(key, value);
  }
  return search.size > 0 ? `${path}?${search}` : path;
}

/** Request options that send `body` as JSON. */
export function jsonRequest(method: string, body?: unknown): RequestInit {
  return { method, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) };
}

/** For a request that the backend answers only when its work is done, which can take minutes. */
export function slowJsonRequest(method: string, body?: unknown): RequestInit {
  return { ...jsonRequest(method, body), signal: AbortSignal.timeout(SLOW_REQUEST_TIMEOUT_MS) };
}

export function createApiClient(backendFetch: BackendFetch): ApiClient {
  const call =
    (method: string): Call =>
    async (template, schema, { params, query, body } = {}) => {
      const init = method === 'GET' || method === 'DELETE' ? { method } : jsonRequest(method, body);
      return readBackendEnvelope(await backendFetch(buildUrl(template, params, query), init), schema);
    };
  return {
    get: call('GET'),
    put: call('PUT'),
    post: call('POST'),
    patch: call('PATCH'),
    delete: call('DELETE'),
  };
}
