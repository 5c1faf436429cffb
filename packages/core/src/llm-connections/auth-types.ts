import type { LlmAuthType, LlmProviderType } from './llm-connection';

export type LlmCredentialStorageType = 'api_key' | 'oauth_token';

// Maps, since the keys come from a file that is edited by hand.
const VALID_AUTH_TYPES = new Map<LlmProviderType, LlmAuthType[]>([
  ['anthropic', ['api_key', 'oauth', 'managed']],
  ['anthropic_compat', ['api_key_with_endpoint', 'managed']],
]);

const CREDENTIAL_TYPES = new Map<LlmAuthType, LlmCredentialStorageType>([
  ['api_key', 'api_key'],
  ['api_key_with_endpoint', 'api_key'],
  ['bearer_token', 'api_key'],
  ['oauth', 'oauth_token'],
]);

export function isValidProviderAuthCombination(
  providerType: LlmProviderType,
  authType: LlmAuthType,
): boolean {
  return VALID_AUTH_TYPES.get(providerType)?.includes(authType) ?? false;
}

export function isCompatProvider(providerType: LlmProviderType): boolean {
  return providerType === 'anthropic_compat';
}

/** Whether the provider speaks the Anthropic protocol. */
export function isAnthropicProvider(providerType: LlmProviderType): boolean {
  return VALID_AUTH_TYPES.has(providerType);
}

/** The kind of secret that the credential store must hold, or null when none is needed. */
export function authTypeToCredentialStorageType(authType: LlmAuthType): LlmCredentialStorageType | null {
  return CREDENTIAL_TYPES.get(authType) ?? null;
}

/** Under these types Sonnet, and not only Opus, gets its one-million-token context. */
export function isNativeAnthropicKeyAuthType(authType?: LlmAuthType): boolean {
  return authType === 'managed' || authType === 'api_key';
}
