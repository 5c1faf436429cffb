/*
 * Sends single requests to Vapi and turns whatever happens into a result, so that callers need not
 * catch. `requestVapi` sets the time limit, sends, and checks a successful reply against the
 * caller's schema; a refused one goes to `describeRefusal`. The failure builders are shared with
 * the provider that goes through the backend. A call that may have been placed is kept apart from
 * one that surely failed, since trying again could ring somebody twice.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isLostAnswer } from '@ostral/core/errors/lost-answer';
import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import type { VapiFailure, VapiResult } from '@ostral/core/phone/call-request';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { z } from 'zod';

const VAPI_API_URL = 'https://api.vapi.ai';
const MAX_DETAIL_LENGTH = 300;

/**
 * Both the limits and the timeout messages are taken from here, so the two cannot disagree.
 */
export const VAPI_TIMEOUT_SECONDS = { discover: 15, call: 30, status: 30 } as const;

export const STATUS_PROVIDER_NOTE =
  'Status checks use the phone-call provider currently selected in Settings.';

export type VapiOperation = keyof typeof VAPI_TIMEOUT_SECONDS;

export interface VapiAccess {
  apiKey: string;
  /**
   * When undefined, the public Vapi address is used. Paths are appended as they are, so it should
   * not end in a slash.
   */
  apiUrl?: string;
}

export function vapiFailure(code: VapiFailure['code'], message: string): VapiFailure {
  return { ok: false, code, message };
}

export function vapiTimeout(operation: VapiOperation): VapiFailure {
  return vapiFailure(
    'timeout',
    `Vapi ${operation} request timed out after ${VAPI_TIMEOUT_SECONDS[operation]}s.`,
  );
}

/** Reported as a failed call, this would invite a second one. */
export function vapiLostAnswer(reason = 'The connection broke before Vapi answered.'): VapiFailure {
  // It shares the code `timeout`, since in both cases nobody knows whether the call was placed.
  return vapiFailure('timeout', `${reason} The call may have been placed.`);
}

/** A refusal may quote the key, and the error for a key that cannot be a header does. */
const hideKey = (text: string, apiKey: string) => text.replaceAll(apiKey, '[key]');

async function describeRefusal(
  response: Response,
  operation: VapiOperation,
  apiKey: string,
): Promise<VapiFailure> {
  const { status, statusText } = response;
  if (status === 401 || status === 403) {
    return vapiFailure(
      'unauthorized',
      operation === 'discover'
        ? 'Vapi rejected that API key. Check the key and try again.'
        : 'Vapi rejected the saved API key. Update it in Settings > General > Beta.',
    );
  }
  // Only for a status check does 404 mean an unknown call. For other operations it falls through
  // to the general message.
  if (status === 404 && operation === 'status')
    return vapiFailure(
      'not_found',
      `Vapi could not find that call for the selected provider. ${STATUS_PROVIDER_NOTE}`,
    );
  // A server error can come after the call was started, so it counts as a lost answer and not as a
  // refusal.
  if (status >= 500 && operation === 'call') return vapiLostAnswer(`Vapi answered ${status}.`);
  // A body that is not JSON leaves the status text as the detail.
  const body: unknown = await response.json().catch(() => undefined);
  const detail =
    (isRecord(body) && (trimmedText(body.message) ?? trimmedText(body.error))) ||
    statusText ||
    'Unknown Vapi error';
  // The key is hidden before the text is cut. The other way round, a key lying across the 300th
  // character would be cut short, no longer match, and stay partly readable.
  return vapiFailure(
    'upstream',
    `Vapi returned ${status}: ${hideKey(detail, apiKey).slice(0, MAX_DETAIL_LENGTH)}`,
  );
}

/** One request with the user's own key, a POST when it has a body. It is never repeated: a call may have been placed. */
export async function requestVapi<Data>(
  { apiKey, apiUrl = VAPI_API_URL }: VapiAccess,
  {
    operation,
    path,
    body,
    reply,
  }: { operation: VapiOperation; path: string; body?: object; reply: z.ZodType<Data> },
): Promise<VapiResult<Data>> {
  // The signal also covers reading the body, so a reply that starts in time but stalls is still
  // ended.
  const signal = AbortSignal.timeout(VAPI_TIMEOUT_SECONDS[operation] * 1000);
  try {
    const response = await fetch(apiUrl + path, {
      headers: { Authorization: `Bearer ${apiKey}`, ...(body && { 'Content-Type': 'application/json' }) },
      signal,
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    });
    // The `await` keeps a rejection inside this `try`; a bare return would let it pass the
    // `catch`.
    if (!response.ok) return await describeRefusal(response, operation, apiKey);
    const parsed = reply.safeParse(tryParseJson(await response.text()));
    return parsed.success
      ? { ok: true, data: parsed.data }
      : vapiFailure('unexpected_response', 'Vapi gave an answer that could not be understood.');
  } catch (error) {
    // An abort by the time limit also arrives here as an error, so it is ruled out before the
    // error itself is examined.
    if (signal.aborted) return vapiTimeout(operation);
    // Only a request with a body can have placed a call. For the others a lost answer is an
    // ordinary network failure.
    if (body && isLostAnswer(error)) return vapiLostAnswer();
    return vapiFailure('network', `Could not reach Vapi: ${hideKey(toErrorMessage(error), apiKey)}`);
  }
}
