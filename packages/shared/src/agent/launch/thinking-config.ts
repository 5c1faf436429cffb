/*
 * Chooses the thinking options for a model: disabled, a fixed token budget, or adaptive with an
 * effort.
 */
import type { Options } from '@anthropic-ai/claude-agent-sdk';
import type { EffortLevel } from '@ostral/core/models/effort';
import { isClaudeModel } from '@ostral/core/models/model-family';

export type ThinkingOptions = Pick<Options, 'thinking' | 'effort'>;

export function buildThinkingConfig({
  model,
  effort,
  minimizeThinking,
}: {
  model: string;
  effort?: EffortLevel;
  minimizeThinking: boolean;
}): ThinkingOptions {
  // A missing effort means no thinking, so the branches below can rely on one. For Haiku, 'max'
  // gives 8000 tokens and other levels 4000.
  if (minimizeThinking || !effort || !isClaudeModel(model)) return { thinking: { type: 'disabled' } };
  // Haiku has no adaptive thinking, only a budget.
  if (model.toLowerCase().includes('haiku'))
    return { thinking: { type: 'enabled', budgetTokens: effort === 'max' ? 8000 : 4000 } };
  return { thinking: { type: 'adaptive' }, effort };
}
