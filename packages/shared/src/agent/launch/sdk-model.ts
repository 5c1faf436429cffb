import { isNativeAnthropicKeyAuthType } from '@ostral/core/llm-connections/auth-types';
import type { LlmAuthType } from '@ostral/core/llm-connections/llm-connection';
import { getClaudeModelFamily, getModelContextWindow } from '@ostral/core/models/model-family';
import { normalizeModelId } from '@ostral/core/models/model-registry';
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';

const CLAUDE_CODE_CONTEXT_1M_SUFFIX = '[1m]';
const STANDARD_CONTEXT_WINDOW = 200_000;

/** The concrete model behind a selection, which may be Auto or an alias. */
export function resolveRuntimeModelId(model: string): string {
  return normalizeModelId(resolveRuntimeModelSelection(model).model ?? model);
}

/** The id the engine is given: with the long-context suffix where the model and the account have that window. */
export function resolveClaudeSdkModelForRuntime({
  model,
  authType,
}: {
  model: string;
  authType?: LlmAuthType;
}): string {
  const id = normalizeModelId(model);
  if (id.includes('/') || (getModelContextWindow(id) ?? 0) <= STANDARD_CONTEXT_WINDOW) return id;
  const family = getClaudeModelFamily(id);
  const hasLongContext =
    authType === 'oauth'
      ? family === 'opus'
      : isNativeAnthropicKeyAuthType(authType) && (family === 'opus' || family === 'sonnet');
  return hasLongContext ? id + CLAUDE_CODE_CONTEXT_1M_SUFFIX : id;
}
