/*
 * Turns failure text into one error code by walking an ordered table of tests from the top until
 * one matches. Small combinators build the tests from phrases and status numbers. A row is reached
 * only when those above it have failed, so moving a row changes the meaning of its neighbours. The
 * phrases are in lower case and the search minds the case, so the caller must lower-case the text
 * first.
 */
import type { ErrorCode } from '@ostral/core/agent/typed-error';
import {
  hasAny,
  hasExplicitCredentialRejectionEvidence,
  hasStatus,
  hasTransportFailureEvidence,
  isContextWindowExceeded,
  isPaymentRequired,
  isRateLimited,
  isUnauthorized,
} from './error-text';

type Test = (text: string) => boolean;

/**
 * Phrases match as substrings, so "auth" is also found inside "oauth" and "unauthorized".
 */
const any =
  (...phrases: string[]): Test =>
  (text) =>
    hasAny(text, ...phrases);
const status =
  (...statuses: number[]): Test =>
  (text) =>
    hasStatus(text, ...statuses);
/**
 * Each test reads the whole text, so neither the order of the matches nor the distance between
 * them counts.
 */
const all =
  (...tests: Test[]): Test =>
  (text) =>
    tests.every((test) => test(text));
const either =
  (...tests: Test[]): Test =>
  (text) =>
    tests.some((test) => test(text));

/**
 * The last two branches are broad: the words "tool", "not" and "support" may stand anywhere. An
 * overlong prompt reported as an invalid_request_error that also mentions a tool would match here,
 * so the context window row has to stay above this one.
 */
const lacksToolSupport = either(
  any('no endpoints found that support tool use', 'function calling not available', "doesn't support tool"),
  all(any('invalid_request_error'), any('tool')),
  all(any('tool'), any('not'), any('support')),
);

// These also arrive through proxies that forward the upstream's answer.
const awsRejectedCredentials = any(
  'accessdeniedexception',
  'unrecognizedclientexception',
  'expiredtokenexception',
  'incompletesignatureexception',
  'invalidsignatureexception',
  'security token included in the request is invalid',
  'security token included in the request is expired',
  'not authorized to perform',
);

/**
 * An exit is only the outcome, so both rows that use this stand at the bottom, after those that
 * look for a cause. The first takes an exit that mentions an API, key or credential for a key
 * problem; the second takes the remaining exits for a service error.
 */
const processExited = any('exited with code', 'process exited');

/** The order matters: specific evidence comes before the words that many failures share. */
const CASCADE: [ErrorCode, Test][] = [
  ['data_policy_error', any('data policy', 'privacy')],
  ['context_window_exceeded', isContextWindowExceeded],
  // The fault of one tool, as "input_schema does not support oneOf", says nothing of the model.
  ['invalid_request', any('input_schema')],
  ['model_no_tool_support', lacksToolSupport],
  ['invalid_model', any('is not a valid model', 'model not found', 'invalid model')],
  ['invalid_api_key', awsRejectedCredentials],
  [
    'rate_limited',
    any('throttlingexception', 'servicequotaexceededexception', 'provisionedthroughputexceededexception'),
  ],
  ['invalid_model', any('resourcenotfoundexception', 'modelnotreadyexception', 'not available on bedrock')],
  ['invalid_request', any('validationexception')],
  [
    'service_error',
    any(
      'modelstreamerrorexception',
      'modelerrorexception',
      'modeltimeoutexception',
      'internalserverexception',
      'stream idle timeout',
      'partial response received',
    ),
  ],
  ['billing_error', either(isPaymentRequired, any('api usage limits', 'organization has been disabled'))],
  [
    'network_error',
    (text) => hasTransportFailureEvidence(text) && !hasExplicitCredentialRejectionEvidence(text),
  ],
  ['expired_oauth_token', all(isUnauthorized, any('oauth', 'token', 'session'))],
  ['invalid_api_key', isUnauthorized],
  [
    'request_too_large',
    either(
      status(413),
      any('request_too_large', 'request entity too large', 'request body is too large', 'payload too large'),
    ),
  ],
  ['rate_limited', isRateLimited],
  ['provider_error', either(status(529), any('overloaded_error'))],
  ['service_error', either(status(500, 502, 503, 504), any('internal server error', 'service unavailable'))],
  ['network_error', either(hasTransportFailureEvidence, any('connection'))],
  ['mcp_auth_required', all(any('mcp'), any('auth'))],
  ['image_too_large', all(any('image'), any('dimension', '8000', '5mb'), any('exceed', 'too large'))],
  ['invalid_request', any('invalid_request_error', 'api error: 400')],
  ['invalid_api_key', all(processExited, any('api', 'key', 'credential'))],
  ['service_error', processExited],
];

/**
 * For "fetch failed: invalid x-api-key" the first network row steps aside because the text names a
 * rejected key, and the text goes on to invalid_api_key. "401 oauth rejected" stops one row
 * earlier, at expired_oauth_token, because it also mentions oauth.
 */
export function classifyErrorText(lowerText: string): ErrorCode {
  return CASCADE.find(([, matches]) => matches(lowerText))?.[0] ?? 'unknown_error';
}
