import type { ModelSelectionOption } from '../models/model-registry';

export const LLM_PROVIDER_TYPES = ['anthropic', 'anthropic_compat'] as const;
export type LlmProviderType = (typeof LLM_PROVIDER_TYPES)[number];

export const LLM_AUTH_TYPES = [
  'api_key',
  'api_key_with_endpoint',
  'oauth',
  'bearer_token',
  'environment',
  'none',
  'managed',
] as const;
export type LlmAuthType = (typeof LLM_AUTH_TYPES)[number];

/** A named way of reaching a language model. Its secret lives in the credential store, under the slug. */
export interface LlmConnection {
  slug: string;
  name: string;
  providerType: LlmProviderType;
  authType: LlmAuthType;
  /** Absent for Anthropic's own endpoint. */
  baseUrl?: string;
  models?: ModelSelectionOption[];
  /** The choice of sessions that have no model of their own; may be the Auto id. */
  defaultModel?: string;
  createdAt: number;
  lastUsedAt?: number;
  /** Until when its subscription serves no model, as the last answer said. */
  limitReachedUntil?: number;
}

export interface LlmConnectionWithStatus extends LlmConnection {
  isAuthenticated: boolean;
  /** Why the connection cannot be used, in words for the user. */
  authError?: string;
  isDefault: boolean;
}
