import type { McpAuthType, McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpCredentialSlot } from '@ostral/core/local-mcp/server-records';
import { listCredentialValues } from './credential-values';
import { isPlaceholderValue } from './placeholders';
import { isCredentialReference, isSecretLikeKey, isSecretLikeStandaloneValue } from './secret-rules';

type SlotState = LocalMcpCredentialSlot['state'];

export function credentialSlotState(value: string): SlotState {
  if (isCredentialReference(value)) return 'credential_ref';
  return isPlaceholderValue(value) ? 'placeholder' : 'legacy_plaintext';
}

export function isCredentialSlotCandidate(location: string, value: string): boolean {
  if (location === 'url.username' || isSecretLikeKey(location) || isCredentialReference(value)) return true;
  return !location.startsWith('url.') && (isPlaceholderValue(value) || isSecretLikeStandaloneValue(value));
}

export function inspectMcpCredentialSlots(config: McpServerConfig): LocalMcpCredentialSlot[] {
  return listCredentialValues(config)
    .filter(({ location, value }) => isCredentialSlotCandidate(location, value))
    .map(({ location, value }) => ({ location, state: credentialSlotState(value) }));
}

export function slotLocations(config: McpServerConfig, state?: SlotState): string[] {
  return inspectMcpCredentialSlots(config)
    .filter((slot) => !state || slot.state === state)
    .map(({ location }) => location);
}

export function hasAuthorizationHeader(config: McpServerConfig): boolean {
  return (
    config.type !== 'stdio' &&
    Object.keys(config.headers ?? {}).some((name) => name.toLowerCase() === 'authorization')
  );
}

export function deriveMcpAuthPolicy(config: McpServerConfig): McpAuthType | 'unknown' {
  return config.authType ?? (slotLocations(config).length > 0 ? 'bearer' : 'unknown');
}

export function mcpServerRequiresOAuth(config: McpServerConfig): boolean {
  return deriveMcpAuthPolicy(config) === 'oauth';
}

/** The refusal for an entry that both signs in with OAuth and carries credentials of its own. */
export function findOAuthSlotConflict(config: McpServerConfig): string | undefined {
  const locations = mcpServerRequiresOAuth(config) ? slotLocations(config) : [];
  if (locations.length === 0) return undefined;
  return `OAuth MCP configs cannot also include credential slots: ${locations.join(', ')}`;
}
