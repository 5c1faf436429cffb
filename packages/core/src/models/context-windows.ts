import { getModelContextWindow } from './model-family';

/** The token counts at which a conversation may be compacted. No value means "Auto": the engine's own default. */
export const contextWindowsBeforeCompaction = [200_000, 250_000, 500_000, 1_000_000] as const;
export type ContextWindowBeforeCompaction = (typeof contextWindowsBeforeCompaction)[number];

export const MIN_CONTEXT_WINDOW_BEFORE_COMPACTION = contextWindowsBeforeCompaction[0];
export const REPEATED_SESSION_COMPACTION_THRESHOLD = 3;
const ADAPTIVE_SESSION_CONTEXT_WINDOW_BEFORE_COMPACTION = 250_000;
const ADAPTIVE_SESSION_LARGE_MODEL_CONTEXT_WINDOW_BEFORE_COMPACTION = 500_000;
const ADAPTIVE_SESSION_LARGE_MODEL_MIN_CONTEXT_WINDOW = 1_000_000;

interface ModelWindowChoice {
  modelId?: string;
  contextWindowBeforeCompaction?: number;
}

function windowOf(modelId?: string): number | undefined {
  return modelId ? getModelContextWindow(modelId) : undefined;
}

export function isContextWindowBeforeCompaction(value: unknown): value is ContextWindowBeforeCompaction {
  return contextWindowsBeforeCompaction.some((allowed) => allowed === value);
}

export function formatContextWindowBeforeCompaction(value?: number): string {
  if (value === undefined) return 'Auto';
  return value >= 1_000_000 ? `${value / 1_000_000}M` : `${value / 1_000}k`;
}

/** The values a picker may offer for the model, besides "Auto". */
export function getContextWindowsBeforeCompactionForModel(modelId?: string): ContextWindowBeforeCompaction[] {
  const limit = windowOf(modelId) ?? Number.POSITIVE_INFINITY;
  return contextWindowsBeforeCompaction.filter((value) => value <= limit);
}

export function clampContextWindowBeforeCompactionForModel({
  modelId,
  contextWindowBeforeCompaction: value,
}: ModelWindowChoice): number | undefined {
  const limit = windowOf(modelId);
  if (value === undefined || limit === undefined || value <= limit) return value;
  return getContextWindowsBeforeCompactionForModel(modelId).at(-1);
}

/** The window handed to the engine. A small model gets its own window even when none was chosen. */
export function resolveSdkAutoCompactWindowForModel(choice: ModelWindowChoice): number | undefined {
  const limit = windowOf(choice.modelId);
  if (choice.contextWindowBeforeCompaction !== undefined)
    return clampContextWindowBeforeCompactionForModel(choice) ?? limit;
  return limit !== undefined && limit <= MIN_CONTEXT_WINDOW_BEFORE_COMPACTION ? limit : undefined;
}

export function buildAutoCompactSettings(value?: number): { autoCompactWindow: number } | undefined {
  return value === undefined ? undefined : { autoCompactWindow: value };
}

/** A session that keeps compacting gets a fixed window, unless one was chosen for it already. */
export function resolveAdaptiveSessionContextWindowBeforeCompaction({
  modelId,
  contextWindowBeforeCompaction,
  compactionCount = 0,
}: ModelWindowChoice & { compactionCount?: number }): number | undefined {
  if (contextWindowBeforeCompaction !== undefined) return contextWindowBeforeCompaction;
  if (compactionCount < REPEATED_SESSION_COMPACTION_THRESHOLD) return undefined;
  const isLargeModel = (windowOf(modelId) ?? 0) >= ADAPTIVE_SESSION_LARGE_MODEL_MIN_CONTEXT_WINDOW;
  return clampContextWindowBeforeCompactionForModel({
    modelId,
    contextWindowBeforeCompaction: isLargeModel
      ? ADAPTIVE_SESSION_LARGE_MODEL_CONTEXT_WINDOW_BEFORE_COMPACTION
      : ADAPTIVE_SESSION_CONTEXT_WINDOW_BEFORE_COMPACTION,
  });
}
