import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';
import type { LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';

export type LlmConnectionValidationState =
  { state: 'idle' | 'validating' | 'success' } | { state: 'error'; error: string };

const PROVIDER_LABELS = new Map([
  ['anthropic', 'Anthropic API'],
  ['anthropic_compat', 'Anthropic Compatible'],
]);

export function providerLabel(providerType: string): string {
  return PROVIDER_LABELS.get(providerType) ?? (providerType || 'Unknown');
}

export function sortConnections(connections: readonly LlmConnectionWithStatus[]): LlmConnectionWithStatus[] {
  return connections.toSorted(
    (a, b) => Number(b.isDefault) - Number(a.isDefault) || a.name.localeCompare(b.name),
  );
}

export function authIssueLabel({ authError, authType }: LlmConnectionWithStatus): string | undefined {
  if (!authError) return undefined;
  const text = authError.toLowerCase();
  if (text.includes('missing')) return 'Missing key';
  if (authType === 'oauth' && text.includes('expired')) return 'Expired';
  return text.includes('api key') ? 'Key issue' : 'Auth issue';
}

function idleStatusLine(connection: LlmConnectionWithStatus): string {
  const { providerType, authType, isAuthenticated, authError } = connection;
  const isAnthropic = providerType === 'anthropic';
  const isOAuth = authType === 'oauth';
  const url = connection.baseUrl || (isAnthropic && ANTHROPIC_API_URL);
  return [
    isAnthropic && isOAuth ? 'Anthropic Subscription' : providerLabel(providerType),
    !isOAuth && url && (URL.parse(url)?.host || url),
    !isAuthenticated && (authError ?? 'Not authenticated'),
  ]
    .filter(Boolean)
    .join(' · ');
}

export function connectionStatusLine(
  connection: LlmConnectionWithStatus,
  validation: LlmConnectionValidationState,
): string {
  switch (validation.state) {
    case 'validating':
      return 'Validating...';
    case 'success':
      return 'Connection valid';
    case 'error':
      return validation.error || 'Validation failed';
    case 'idle':
      return idleStatusLine(connection);
  }
}
