import { resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getModelOptionId } from '@ostral/core/models/model-registry';

const PREFERRED_MODEL = 'claude-haiku-4-5-20251001';

/** The small model where the connection has it: the user is waiting for the suggestions. */
export function resolveSuggestionModel(connection: LlmConnection): string | undefined {
  const { models = [], defaultModel } = connection;
  if (models.some((option) => getModelOptionId(option) === PREFERRED_MODEL)) return PREFERRED_MODEL;
  return resolveModelOn(connection, defaultModel);
}
