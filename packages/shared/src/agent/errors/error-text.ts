/** Tests on lower-cased failure text. */

export function hasAny(text: string, ...phrases: string[]): boolean {
  return phrases.some((phrase) => text.includes(phrase));
}

/** A status counts only as a number of its own, never as digits of a request id, a port or a token count. */
export function hasStatus(text: string, ...statuses: number[]): boolean {
  return statuses.some((status) =>
    new RegExp(`(?<![\\w-]|\\d[.,:])${status}(?![\\w-]|[.,]\\d| tokens?\\b)`).test(text),
  );
}

/**
 * The vaguer phrases need a word of excess beside them, since a text may name the context window
 * without blaming it.
 */
export function isContextWindowExceeded(text: string): boolean {
  return (
    text.includes('prompt is too long') ||
    (hasAny(text, 'context window', 'context length', 'maximum context', 'max context') &&
      hasAny(text, 'exceed', 'too long'))
  );
}

/**
 * The bare word "network" is enough to match. The pattern has no global flag, so test keeps no
 * position between calls and the constant can be shared.
 */
const TRANSPORT_FAILURES =
  /socket connection was closed unexpectedly|fetch failed|network|econn(refused|reset|aborted)|etimedout|enotfound|e(host|net)unreach|connection(refused|closed)|err_(connection_reset|internet_disconnected|name_not_resolved)|connect timeout error|connection (reset|refused|timed out|timeout|closed|was closed)|other side closed/;

export function hasTransportFailureEvidence(text: string): boolean {
  return TRANSPORT_FAILURES.test(text);
}

/**
 * Stricter than isUnauthorized: a bare 401 or "unauthorized" is not enough. It decides whether a
 * key problem outranks transport words in the same text.
 */
export function hasExplicitCredentialRejectionEvidence(text: string): boolean {
  return (
    /invalid (api key|x-api-key)|api key (is invalid|has been revoked|was rejected)|anthropic api key missing/.test(
      text,
    ) ||
    (text.includes('authentication_error') && hasAny(text, 'api key', 'x-api-key'))
  );
}

export function isUnauthorized(text: string): boolean {
  return (
    hasStatus(text, 401) ||
    hasAny(text, 'unauthorized', 'invalid api key', 'invalid x-api-key', 'authentication failed')
  );
}

export function isRateLimited(text: string): boolean {
  return hasStatus(text, 429) || hasAny(text, 'rate limit', 'too many requests');
}

export function isPaymentRequired(text: string): boolean {
  return hasStatus(text, 402) || text.includes('payment required');
}
