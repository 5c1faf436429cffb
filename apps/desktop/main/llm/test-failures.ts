/*
 * Turns errors from connection and key tests into messages for the user. The messages along an
 * error's cause chain are joined into one lower-case text, and the describing functions match
 * patterns against it from top to bottom, so the first match wins. If nothing matches, the error's
 * own message is returned, cut to a fixed length.
 */
import { causeChain } from '@ostral/core/errors/cause-chain';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { hasAny, hasStatus } from '@ostral/shared/agent/errors/error-text';

const OPENROUTER_PRIVACY_URL = 'https://openrouter.ai/settings/privacy';
const CANNOT_CONNECT = 'Cannot connect to API server. Check the URL and ensure the server is running.';

/** The client library says only "Connection error."; what happened is in the causes. */
const evidenceOf = (error: unknown) => causeChain(error).map(toErrorMessage).join(' ').toLowerCase();

/**
 * The text has been lower-cased, so patterns here and below must be lower-case too; "ECONNREFUSED"
 * would not match.
 */
const isUnreachable = (text: string) => hasAny(text, 'econnrefused', 'enotfound', 'fetch failed');
/**
 * A 404 that mentions a model means the endpoint exists but the model does not, so it is left for
 * the later model checks.
 */
const isUnknownEndpoint = (text: string) => hasStatus(text, 404) && !text.includes('model');
const isRefusal = (text: string) => hasStatus(text, 401) || hasAny(text, 'unauthorized', 'authentication');

function lacksToolSupport(text: string): boolean {
  // Known phrases come first. The fallback needs all three words, in any order and anywhere in the
  // text, so "tools are not supported" matches as well.
  return (
    hasAny(
      text,
      'no endpoints found that support tool use',
      'function calling not available',
      "doesn't support tool",
    ) || ['tool', 'not', 'support'].every((word) => text.includes(word))
  );
}

export function isAuthenticationFailure(error: unknown): boolean {
  return isRefusal(evidenceOf(error));
}

export function describeConnectionTestFailure(error: unknown): string {
  // The order settles mixed texts: one with both 401 and "billing" is reported as an
  // authentication failure, because the refusal check comes before the billing check.
  const text = evidenceOf(error);
  if (isUnreachable(text)) return CANNOT_CONNECT;
  if (isUnknownEndpoint(text))
    return 'Endpoint not found. Ensure the server supports the Anthropic Messages API.';
  if (isRefusal(text)) return 'Authentication failed. Check your API key or OAuth token.';
  if (hasStatus(text, 429) || hasAny(text, 'rate limit', 'quota'))
    return 'Rate limited or quota exceeded. Try again later.';
  if (hasAny(text, 'credit', 'billing', 'insufficient'))
    return 'Billing issue. Check your account credits or payment method.';
  if (hasAny(text, 'model not found', 'invalid model'))
    return 'Model not found. Check the connection configuration.';
  return toErrorMessage(error).slice(0, 200);
}

/** For a key that was tried on the default model. */
export function describeApiKeyTestFailure(error: unknown, model: string): string {
  const text = evidenceOf(error);
  if (isUnreachable(text)) return CANNOT_CONNECT;
  if (isUnknownEndpoint(text))
    return 'Endpoint not found. Ensure the server supports the Anthropic Messages API (/v1/messages). For Ollama, version 0.14+ is required.';
  if (isRefusal(text)) return 'Invalid API key';
  if (hasAny(text, 'data policy', 'privacy'))
    return `Data policy restriction. Configure your privacy settings at ${OPENROUTER_PRIVACY_URL}`;
  if (lacksToolSupport(text))
    return `Model "${model}" does not support tool/function calling. Ostral requires a model with tool support (e.g. Claude, GPT-4, Gemini).`;
  // A 404 that gets this far must mention a model, since isUnknownEndpoint has already answered
  // the others.
  if (hasAny(text, 'model not found', 'is not a valid model', 'invalid model') || hasStatus(text, 404)) {
    return 'Could not access the default model. Check your API key permissions and billing.';
  }
  return toErrorMessage(error).slice(0, 300);
}
