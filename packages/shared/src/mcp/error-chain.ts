import { SseError } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPError } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Attributes } from '@opentelemetry/api';
import { causeChain } from '@ostral/core/errors/cause-chain';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';

const MAX_CHAIN_LENGTH = 5;

const chainOf = (error: unknown) => causeChain(error).slice(0, MAX_CHAIN_LENGTH);

/** The first textual code among a failure and its causes, such as "ECONNREFUSED". */
export function extractErrorCode(error: unknown): string | undefined {
  return chainOf(error).map(getErrorCode).find(Boolean);
}

/** The HTTP status with which a transport failed. */
export function extractHttpStatus(error: unknown): number | undefined {
  const code = chainOf(error).find(
    (link) => link instanceof StreamableHTTPError || link instanceof SseError,
  )?.code;
  // The library uses -1 for an answer of the wrong content type.
  return code !== undefined && code > 0 ? code : undefined;
}

export function rootErrorClass(error: unknown): string {
  const root = chainOf(error).at(-1);
  return root instanceof Error ? root.constructor.name : typeof root;
}

export function failureAttributes(error: unknown): Attributes {
  const status = extractHttpStatus(error);
  const code = extractErrorCode(error);
  return {
    'error.type': rootErrorClass(error),
    'error.message': toErrorMessage(error),
    ...(status && { 'http.status_code': status }),
    ...(code && { 'error.code': code }),
  };
}
