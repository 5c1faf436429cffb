/*
 * Tests possible reasons for a failed run, one per check: the error text, the endpoint, the API
 * key, the OAuth token and the managed credential. Each check returns a printable line, and adds a
 * cause only when it has grounds to blame something; the passed and failed helpers keep the tick
 * or cross in step with that. Doubtful outcomes, such as an unfamiliar network error, count as
 * passed, so they show up in the details without naming a cause. The module keeps no state, so the
 * checks can run in any order or at the same time.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';
import { resolveAnthropicConnectionAuth } from '../../auth/connection-auth';
import { getLlmConnection } from '../../config/llm-connections';
import { getCredentialManager } from '../../credentials/manager';
import { createAnthropicClient } from '../../llm/anthropic-client';
import { hasAny, hasStatus } from '../errors/error-text';
import { parseError } from '../errors/parse-error';
import type { Diagnosis } from '../errors/stream-failure';

type Cause = Omit<Diagnosis, 'details'>;

export interface DiagnosticCheckResult {
  detail: string;
  /** Absent when the check passed. */
  cause?: Cause;
}

/**
 * Shorter than the 5000 ms that runErrorDiagnostics allows, so a silent endpoint ends here as a
 * failure with a cause, not there as a timeout line without one.
 */
const AVAILABILITY_TIMEOUT_MS = 3000;
/**
 * Searched in order, and the first word found anywhere in the URL wins: one that contains both
 * "ostral" and "anthropic" is labelled "Ostral proxy".
 */
const PROVIDER_LABELS = [
  ['ostral', 'Ostral proxy'],
  ['openrouter', 'OpenRouter'],
  ['anthropic', 'Anthropic'],
] as const;

const passed = (subject: string, verdict: string): DiagnosticCheckResult => ({
  detail: `✓ ${subject}: ${verdict}`,
});
const failed = (subject: string, verdict: string, cause: Cause): DiagnosticCheckResult => ({
  detail: `✗ ${subject}: ${verdict}`,
  cause,
});
const badCredentials = (title: string, message: string): Cause => ({
  code: 'invalid_credentials',
  title,
  message,
});
const outage = (title: string, message: string): Cause => ({ code: 'service_unavailable', title, message });

/** A check that breaks must not put the blame on the user's setup. */
const inconclusive = (subject: string, error: unknown) =>
  passed(subject, `Check failed (${toErrorMessage(error)})`);

/**
 * Sorts the text by the code that parseError gives it. A code not listed here passes, which leaves
 * the cause to the other checks.
 */
export function checkRawError(rawError: string): DiagnosticCheckResult {
  const subject = 'Raw error';
  switch (parseError(rawError).code) {
    case 'billing_error':
      return failed(subject, 'billing issue detected', {
        code: 'billing_error',
        title: 'Payment Required',
        message: 'Your Anthropic API account has a billing issue.',
      });
    case 'invalid_api_key':
    case 'invalid_credentials':
    case 'expired_oauth_token':
      return failed(
        subject,
        'invalid credentials detected',
        badCredentials('Invalid Credentials', 'Your API credentials are invalid or expired.'),
      );
    case 'rate_limited':
      return failed(subject, 'rate limit detected', {
        code: 'rate_limited',
        title: 'Rate Limited',
        message: 'Too many requests. Please wait a moment before trying again.',
      });
    case 'service_error':
    case 'provider_error':
      return failed(
        subject,
        'provider service issue detected',
        outage('Anthropic Service Error', 'The Anthropic API returned an error. This is usually temporary.'),
      );
    default:
      return passed(subject, 'no typed API failure detected');
  }
}

export async function checkApiAvailability(baseUrl?: string): Promise<DiagnosticCheckResult> {
  // The environment variable counts only when baseUrl is null or undefined. A blank value from
  // either source is trimmed to nothing and gives way to the default URL.
  const base = (baseUrl ?? process.env.ANTHROPIC_BASE_URL)?.trim() || ANTHROPIC_API_URL;
  const label = PROVIDER_LABELS.find(([word]) => base.includes(word))?.[1] ?? 'API endpoint';
  const unreachable = outage(
    `${label} Unreachable`,
    `Cannot connect to ${label}. Check your internet connection.`,
  );
  const signal = AbortSignal.timeout(AVAILABILITY_TIMEOUT_MS);
  try {
    const { status } = await fetch(`${stripTrailingSlashes(base)}/v1/models`, { method: 'HEAD', signal });
    // Any answer below 500 proves that the endpoint can be reached. The request carries no
    // credentials, so a 401 passes here, while a 503 is a service error.
    if (status < 500) return passed(label, `Reachable (${status})`);
    return failed(
      label,
      `Service error (${status})`,
      outage(`${label} Service Error`, `The ${label} is experiencing issues. Please try again later.`),
    );
  } catch (error) {
    // Asked before the message is read, because the abort also makes fetch throw, with a text that
    // need not contain any of the words below.
    if (signal.aborted) return failed(label, 'Timeout', unreachable);
    const message = toErrorMessage(error);
    return hasAny(message, 'ECONNREFUSED', 'ENOTFOUND', 'fetch failed')
      ? failed(label, `Unreachable (${message})`, unreachable)
      : passed(label, `Unknown (${message})`);
  }
}

/**
 * The order decides when a message fits both groups: one with "invalid" and "permission" counts as
 * an invalid key. A message that fits neither says nothing certain about the key, so it passes,
 * with its first 50 characters shown.
 */
function judgeKeyFailure(message: string): DiagnosticCheckResult {
  if (hasStatus(message, 401) || hasAny(message, 'invalid', 'Unauthorized', 'authentication')) {
    return failed(
      'API key',
      'Invalid or expired',
      badCredentials(
        'Invalid API Key',
        'Your Anthropic API key is invalid or has expired. Please update it in settings.',
      ),
    );
  }
  if (hasStatus(message, 403) || hasAny(message, 'permission', 'Forbidden')) {
    return failed(
      'API key',
      'Insufficient permissions',
      badCredentials(
        'API Key Permission Error',
        'Your API key does not have permission to access the API. Check your Anthropic dashboard.',
      ),
    );
  }
  return passed('API key', `Validation skipped (${message.slice(0, 50)})`);
}

/**
 * Tries the key by listing the models with it. No slug, no connection for the slug and no resolved
 * credentials all end as a missing key, without a request.
 */
export async function checkApiKey(connectionSlug: string | null): Promise<DiagnosticCheckResult> {
  try {
    const connection = connectionSlug ? getLlmConnection(connectionSlug) : null;
    const auth = connection && (await resolveAnthropicConnectionAuth(connection, getCredentialManager()));
    if (!auth)
      return failed(
        'API key',
        'Not found',
        badCredentials('API Key Missing', 'Your Anthropic API key is missing. Please add it in settings.'),
      );
    // The second handler judges only a failed request. The await matters too: with a bare return,
    // a later rejection would bypass the catch below.
    return await createAnthropicClient(auth, connection.baseUrl)
      .models.list()
      .then(
        ({ data }) => passed('API key', `Valid (${data.length} models available)`),
        (error) => judgeKeyFailure(toErrorMessage(error)),
      );
  } catch (error) {
    return inconclusive('API key', error);
  }
}

/**
 * Looks only for a stored, non-empty access token and does not try it against the API.
 */
export async function checkOAuthToken(connectionSlug: string | null): Promise<DiagnosticCheckResult> {
  try {
    const stored = connectionSlug ? await getCredentialManager().getLlmOAuth(connectionSlug) : null;
    if (stored?.accessToken) return passed('OAuth token', 'Present');
    return failed(
      'OAuth token',
      'Not found',
      badCredentials(
        'OAuth Token Missing',
        'Your Claude Max OAuth token is missing. Please re-authenticate.',
      ),
    );
  } catch (error) {
    return inconclusive('OAuth token', error);
  }
}

export function checkManagedCredential(hasCredential: boolean): DiagnosticCheckResult {
  if (hasCredential) return passed('Managed auth', 'Ostral credential present');
  return failed(
    'Managed auth',
    'Ostral credential missing',
    badCredentials(
      'Ostral Sign-In Required',
      'Ostral could not access your managed Claude session. Please sign in to Ostral again.',
    ),
  );
}
