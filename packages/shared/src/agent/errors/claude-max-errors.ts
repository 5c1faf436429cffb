/*
 * Rewords typed errors for connections that sign in instead of holding an API key.
 * specializeConnectionError picks the case by connection and error code and hands it to a builder;
 * the two Claude Max builders can also start from the engine's text with no base error. The
 * original text travels along in originalError, so a second pass can read the same limit from it
 * again.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { createTypedError, RETRY_ACTION, settingsAction } from '@ostral/core/agent/error-definitions';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { truncate } from '@ostral/core/text/truncate';
import { describeRefusedManagedAccess } from '../../llm/refused-managed-access';

export interface ConnectionKind {
  providerType?: string;
  authType?: string;
  connectionSlug?: string;
}

/** Advice for API plans, which would mislead a subscriber. */
export const API_RATE_LIMIT_ADVICE = [
  'Rate limits reset after a short period',
  'Consider upgrading your plan for higher limits',
];

export function isClaudeMaxOAuthConnection({ providerType, authType }: ConnectionKind): boolean {
  return providerType === 'anthropic' && authType === 'oauth';
}

export function withProviderDetail(details: string[] = [], text = ''): string[] {
  // Built in full, cut and prefix included, before the comparison, so a long text that was added
  // earlier is still recognised as the same line.
  const line = `Provider message: ${truncate(text.trim(), 500, '...')}`;
  return text.trim() && !details.includes(line) ? [...details, line] : details;
}

/** A subscription has limits of hours, of a week and of single models. Only the provider knows which one is reached. */
function describeClaudeMaxLimit(text = ''): string {
  // "You've hit your 5-hour limit · resets 2:28pm (UTC)" gives "5-hour limit", as the lazy group
  // stops at the first "limit". Text without such a phrase gives the plain word "limit".
  const [, limit = 'limit'] = /\b(?:hit|reached) your (.*?\blimit)\b/i.exec(text) ?? [];
  // Takes the rest of that line as the provider wrote it, less one final full stop: "Resets Monday
  // 9am." gives "Monday 9am".
  const resetText = /\bresets?\s+(.*)/i.exec(text)?.[1]?.trim().replace(/\.$/, '');
  return resetText
    ? `Claude Max ${limit} reached. It resets ${resetText}.`
    : 'Claude Max is temporarily rate limited by Anthropic. Retry once your Claude Max usage limit resets.';
}

export function buildClaudeMaxRateLimitError(base?: TypedError, sdkErrorText?: string): TypedError {
  // The engine's text wins over the one stored in the base error.
  const originalError = sdkErrorText ?? base?.originalError;
  const details = withProviderDetail(
    base?.details?.filter((line) => !API_RATE_LIMIT_ADVICE.includes(line)),
    sdkErrorText,
  );
  // A subscriber who took it for theirs would wait for hours.
  if (originalError?.includes('not your usage limit'))
    return createTypedError('rate_limited', { details, originalError });
  // The original text is read before the base message, because a message that was already reworded
  // no longer says "hit your", and the name of the limit would be lost.
  const message = describeClaudeMaxLimit(originalError ?? base?.message);
  return createTypedError('claude_max_rate_limited', withoutUndefined({ message, details, originalError }));
}

export function buildClaudeMaxAuthInterruptionError(base?: TypedError, sdkErrorText?: string): TypedError {
  const details = withProviderDetail(base?.details, sdkErrorText);
  return createTypedError(
    'claude_max_auth_interrupted',
    withoutUndefined({ details, originalError: sdkErrorText ?? base?.originalError }),
  );
}

/**
 * Keeps the code and the title. Advice that ends in "in settings", such as "Check your API key in
 * settings", is dropped because a managed connection has no key there.
 */
function buildManagedAccessError(base: TypedError, connectionSlug: string | undefined): TypedError {
  return {
    ...base,
    message: describeRefusedManagedAccess(connectionSlug),
    details: base.details?.filter((line) => !line.endsWith('in settings')),
    // The button to sign out is there too.
    actions: [settingsAction('Settings'), RETRY_ACTION],
  };
}

/** Rewords rate-limit and credential errors for a sign-in, which has no API key to mend in the settings. */
export function specializeConnectionError(event: AgentEvent, connection: ConnectionKind): AgentEvent {
  if (event.type !== 'typed_error') return event;
  const { error } = event;
  // Has to come before the Claude Max check, which would hand a managed connection's event back
  // untouched.
  if (connection.authType === 'managed' && error.code === 'invalid_api_key')
    return { ...event, error: buildManagedAccessError(error, connection.connectionSlug) };
  if (!isClaudeMaxOAuthConnection(connection)) return event;
  switch (error.code) {
    case 'rate_limited':
    case 'claude_max_rate_limited':
      return { ...event, error: buildClaudeMaxRateLimitError(error, error.originalError) };
    case 'invalid_api_key':
    case 'expired_oauth_token':
      return { ...event, error: buildClaudeMaxAuthInterruptionError(error, error.originalError) };
    default:
      return event;
  }
}
