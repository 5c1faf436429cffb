import { getModelById, isMorphRouterModelId, normalizeModelId } from './model-registry';

export type ClaudeModelFamily = 'opus' | 'sonnet';

/** The hyphen-separated pieces of a Claude id, whatever provider prefix and version spelling it has. */
function claudeIdPieces(modelId: string): string[] {
  const id = normalizeModelId(modelId.trim());
  const bare = id
    .slice(id.lastIndexOf('/') + 1)
    .replaceAll('.', '-')
    .toLowerCase();
  return bare.startsWith('claude-') ? bare.split('-') : [];
}

export function getClaudeModelFamily(modelId?: string | null): ClaudeModelFamily | undefined {
  const pieces = claudeIdPieces(modelId ?? '');
  if (pieces.includes('opus')) return 'opus';
  return pieces.includes('sonnet') ? 'sonnet' : undefined;
}

/** The newer Opus models refuse a request that sets a temperature. */
export function acceptsTemperature(modelId: string): boolean {
  return getClaudeModelFamily(modelId) !== 'opus';
}

const OPUS_WITH_THINKING_BUDGET = /^claude-opus-4(?:-(?:[015]\b|\d{8})|$)/;

/** The newer Opus models only think adaptively, and refuse a request that sets a budget for it. */
export function acceptsThinkingBudget(modelId: string): boolean {
  return (
    getClaudeModelFamily(modelId) !== 'opus' ||
    OPUS_WITH_THINKING_BUDGET.test(claudeIdPieces(modelId).join('-'))
  );
}

/** The registry's window, or one million for any other Claude 4 Opus or Sonnet. */
export function getModelContextWindow(modelId: string): number | undefined {
  const known = getModelById(modelId)?.contextWindow;
  if (known !== undefined) return known;
  const [, family, generation] = claudeIdPieces(modelId);
  return (family === 'opus' || family === 'sonnet') && generation === '4' ? 1_000_000 : undefined;
}

/** Auto counts as Opus, since that is what it runs on. */
export function isOpusModel(modelId: string): boolean {
  return isMorphRouterModelId(modelId) || normalizeModelId(modelId).includes('opus');
}

/** For runtime models: the Auto id is not a Claude model. */
export function isClaudeModel(modelId: string): boolean {
  const id = normalizeModelId(modelId).toLowerCase();
  return id.startsWith('claude-') || id.includes('/claude');
}
