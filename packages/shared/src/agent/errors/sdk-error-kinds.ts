/*
 * Maps the kind that the engine gives an error reply to a typed error with a title, advice and
 * buttons. For a Claude Max sign-in, two kinds go to builders of their own; an invalid request is
 * then checked for an oversized attachment; the rest is looked up in a table. A kind without an
 * entry becomes an unreadable reply or an unknown error, depending on its text. Errors from the
 * table also get the provider's own words among their details.
 */
import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import {
  createTypedError,
  ERROR_DEFINITIONS,
  REAUTHENTICATE_ACTION,
  RETRY_ACTION,
} from '@ostral/core/agent/error-definitions';
import type { ErrorAction, TypedError } from '@ostral/core/agent/typed-error';
import {
  API_RATE_LIMIT_ADVICE,
  buildClaudeMaxAuthInterruptionError,
  buildClaudeMaxRateLimitError,
  type ConnectionKind,
  isClaudeMaxOAuthConnection,
  withProviderDetail,
} from './claude-max-errors';

const SETTINGS: ErrorAction = { key: 's', label: 'Settings', action: 'settings' };

/**
 * Other actions stand before the retry, so where Settings is offered it is listed first. The delay
 * is in milliseconds.
 */
const retryAfter = (retryDelayMs: number, ...first: ErrorAction[]) => ({
  actions: [...first, RETRY_ACTION],
  retryDelayMs,
});

/** Left out where the provider gave its reason. */
const NO_REASON = /^The SDK did not provide/;

/**
 * Its one detail line matches NO_REASON, so it disappears as soon as the reply brings text of its
 * own.
 */
const UNKNOWN: TypedError = {
  code: 'unknown_error',
  title: 'Unknown Error',
  message: 'An unexpected error occurred.',
  details: ['The SDK did not provide a more specific error reason.'],
  ...retryAfter(2000),
};

/**
 * Serves two kinds in the table below. They can share one object because each lookup returns a
 * copy.
 */
const SERVER_ERROR: TypedError = {
  code: 'service_error',
  title: 'Service Error',
  message: 'The AI service returned a server error. This is usually temporary.',
  details: [
    'The API may be experiencing high load or a temporary outage',
    'Retrying in a few seconds usually resolves this',
  ],
  ...retryAfter(2000),
};

/** The engine has no kind for an answer that is not the Messages API's, such as a proxy's own page. */
const MALFORMED_REPLY_TEXT = /empty or malformed response/i;

/**
 * Offers Settings beside the retry, because a wrong base URL fails the same way however often it
 * is tried.
 */
const MALFORMED_REPLY: TypedError = {
  code: 'service_error',
  title: 'Unreadable Reply',
  message: "The AI service's reply could not be read. Try again, or check the connection in settings.",
  details: [
    "The connection's base URL may not lead to a model",
    'A proxy or a Wi-Fi sign-in page may be answering in its place',
  ],
  ...retryAfter(2000, SETTINGS),
};

/**
 * Kinds and codes do not match one to one: max_output_tokens and invalid_request both give the
 * code invalid_request, but only the first offers a retry. An empty list of actions means that no
 * button is set. A kind may be absent although the type does not say so, and the lookup has to
 * allow for that.
 */
const ERRORS_BY_KIND: Record<string, TypedError> = {
  authentication_failed: {
    code: 'invalid_api_key',
    title: 'Authentication Failed',
    message: 'Unable to authenticate with Anthropic. Your API key may be invalid or expired.',
    details: ['Check your API key in settings', 'Ensure your API key has not been revoked'],
    ...retryAfter(1000, SETTINGS),
  },
  oauth_org_not_allowed: {
    code: 'invalid_credentials',
    title: 'Organization Not Allowed',
    message: 'Your Claude OAuth session is not allowed to use this organization.',
    details: ['Re-authenticate Claude Max or switch API setup in settings'],
    actions: [REAUTHENTICATE_ACTION, SETTINGS],
  },
  billing_error: {
    code: 'billing_error',
    title: 'Billing Error',
    message: ERROR_DEFINITIONS.billing_error.message,
    details: ['Check your Anthropic account billing status'],
    actions: [],
  },
  rate_limit: {
    code: 'rate_limited',
    title: 'Rate Limit Exceeded',
    message: 'Too many requests. Please wait a moment before trying again.',
    details: API_RATE_LIMIT_ADVICE,
    ...retryAfter(5000),
  },
  max_output_tokens: {
    code: 'invalid_request',
    title: 'Response Too Long',
    message: 'Claude hit its output token limit for this request.',
    details: [
      'Try a narrower question or split the task into smaller steps',
      'Retry after reducing response scope',
    ],
    ...retryAfter(1000),
  },
  model_not_found: {
    code: 'invalid_model',
    title: 'Model Not Found',
    message: 'The selected Claude model is not available.',
    details: ['Choose a supported model in settings and retry'],
    ...retryAfter(1000, SETTINGS),
  },
  invalid_request: {
    code: 'invalid_request',
    title: 'Invalid Request',
    message: 'The provider rejected this request.',
    details: ['The SDK did not provide a more specific rejection reason.'],
    actions: [],
  },
  server_error: SERVER_ERROR,
  overloaded: SERVER_ERROR,
};

/** The engine reports these as invalid requests, but a retry without the inline attachments can mend them. */
const OVERSIZED_PAYLOADS = [
  ['image_too_large', /image.*(too large|exceeds)/i],
  ['request_too_large', /(request|pdf).*too large/i],
] as const;

function errorForKind(
  kind: string,
  sdkErrorText: string | undefined,
  connection: ConnectionKind,
): TypedError {
  // Other kinds go on to the table even for a subscriber, so oauth_org_not_allowed still gets its
  // own entry.
  if (isClaudeMaxOAuthConnection(connection)) {
    if (kind === 'authentication_failed') return buildClaudeMaxAuthInterruptionError(undefined, sdkErrorText);
    if (kind === 'rate_limit') return buildClaudeMaxRateLimitError(undefined, sdkErrorText);
  }
  // The image pattern is tried first, so "Image in the request is too large", which fits both,
  // counts as an image. Missing text is tested as an empty string and matches neither.
  const oversized =
    kind === 'invalid_request' && OVERSIZED_PAYLOADS.find(([, pattern]) => pattern.test(sdkErrorText ?? ''));
  // This error comes from the shared definition for its code and leaves out the provider's text.
  if (oversized) return createTypedError(oversized[0]);
  // Matters only for a kind without an entry; a known kind keeps its own error even if the text
  // speaks of a malformed response.
  const fallback = MALFORMED_REPLY_TEXT.test(sdkErrorText ?? '') ? MALFORMED_REPLY : UNKNOWN;
  // The entries are shared constants. Without the deep copy, a caller who changed the details or
  // actions of one error would change them for later ones.
  const error = structuredClone(ERRORS_BY_KIND[kind] ?? fallback);
  // Drops only the lines that say no reason was given, and only when there is one. Text of nothing
  // but spaces counts as no reason, and practical advice stays either way.
  const advice = error.details?.filter((line) => !(sdkErrorText?.trim() && NO_REASON.test(line)));
  return { ...error, details: withProviderDetail(advice, sdkErrorText) };
}

/** The error for the kind that the engine gave an error reply. */
export function mapSDKErrorToTypedError(
  kind: string,
  sdkErrorText: string | undefined,
  connection: ConnectionKind,
): AgentEventOf<'typed_error'> {
  return { type: 'typed_error', error: errorForKind(kind, sdkErrorText, connection) };
}
