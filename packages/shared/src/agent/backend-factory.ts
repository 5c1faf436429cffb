/*
 * Turns a stored LLM connection into a ready ClaudeAgent. The slug is looked up, its provider and
 * auth type are checked as a pair, and its fields are laid over the caller's base input. An
 * unknown slug and an unsupported pair both throw before an agent is constructed.
 */
import { isValidProviderAuthCombination } from '@ostral/core/llm-connections/auth-types';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getDefaultLlmConnection, getLlmConnection } from '../config/llm-connections';
import type { ClaudeAgentInput } from './backend-config';
import { ClaudeAgent } from './claude-agent';

export function createConfigFromConnection(
  connection: LlmConnection,
  base: ClaudeAgentInput,
): ClaudeAgentInput {
  const { providerType, authType, slug, defaultModel } = connection;
  // The connection's provider, auth type and slug replace those in base, but a model in base wins
  // over defaultModel; an empty string counts as no model.
  return { ...base, providerType, authType, connectionSlug: slug, model: base.model || defaultModel };
}

export function createBackendFromConnection(connectionSlug: string, base: ClaudeAgentInput): ClaudeAgent {
  const connection = getLlmConnection(connectionSlug);
  if (!connection) throw new Error(`LLM connection not found: ${connectionSlug}`);
  const { providerType, authType, name } = connection;
  if (!isValidProviderAuthCombination(providerType, authType)) {
    throw new Error(
      `Invalid LLM connection configuration: provider '${providerType}' does not support auth type '${authType}'. Please update the connection settings for '${name}'.`,
    );
  }
  return new ClaudeAgent(createConfigFromConnection(connection, base));
}

/** The named connection when it exists, else the default one. */
export function resolveSessionConnection(connectionSlug?: string): LlmConnection | null {
  const find = (slug: string | null | undefined) => (slug ? getLlmConnection(slug) : null);
  return find(connectionSlug) ?? find(getDefaultLlmConnection()) ?? null;
}
