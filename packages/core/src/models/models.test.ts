/*
 * Pins down how model ids are named, selected, routed and given a compaction window, mostly as
 * tables of input and expected result. The rows run against the real registry, so a change to its
 * models or their windows can change the expected values here.
 */
import { expect, test } from 'vitest';
import {
  clampContextWindowBeforeCompactionForModel,
  formatContextWindowBeforeCompaction,
  resolveAdaptiveSessionContextWindowBeforeCompaction,
  resolveSdkAutoCompactWindowForModel,
} from './context-windows';
import { getClaudeModelFamily, getModelContextWindow } from './model-family';
import { getModelDisplayName, getModelShortName } from './model-names';
import { MODEL_REGISTRY, MORPH_ROUTER_MODEL } from './model-registry';
import {
  getModelsWithAutoOption,
  resolveClaudeModelRoutingTargets,
  resolveSessionModelSelection,
} from './model-selection';

const AUTO = 'ostral-morph-router';
const OPUS = 'claude-opus-4-7';
const SONNET = 'claude-sonnet-4-6';
const HAIKU = 'claude-haiku-4-5-20251001';

// The prefixed id with a dot matches no registry row, so its names are cut from the id itself,
// while the family and window come from its pieces after the slash. Sonnet 5 has a family but no
// window, because the fallback of one million covers generation 4 only.
test.each([
  ['claude-opus-4-7[1m]', 'Opus 4.7', 'Opus', 'opus', 1_000_000],
  [' morph-auto ', 'Auto', 'Auto', undefined, 1_000_000],
  ['claude-opus-4-6', 'Opus 4.6', 'Opus', 'opus', 1_000_000],
  ['claude-sonnet-5-20270101', 'Sonnet 5', 'Sonnet', 'sonnet', undefined],
  ['anthropic/claude-sonnet-4.6', 'Anthropic/sonnet 4.6', 'claude-sonnet-4.6', 'sonnet', 1_000_000],
  ['MiniMax-M2.7', 'MiniMax M2.7', 'MiniMax-M2.7', undefined, undefined],
])('describes %j', (id, ...expected) => {
  expect([
    getModelDisplayName(id),
    getModelShortName(id),
    getClaudeModelFamily(id),
    getModelContextWindow(id),
  ]).toEqual(expected);
});

// The older advisor id folds into Auto yet still counts as explicit, and an explicit model of
// spaces gives way to the connection's default.
test.each([
  [
    { explicitModel: 'ostral-sonnet-opus-advisor' },
    { selectionId: AUTO, model: OPUS, modelRoutingPreset: 'morph', source: 'explicit' },
  ],
  [
    { explicitModel: '  ', connectionDefaultModel: SONNET },
    { selectionId: SONNET, model: SONNET, source: 'connection_default' },
  ],
  [{}, { selectionId: AUTO, model: OPUS, modelRoutingPreset: 'morph', source: 'factory_default' }],
])('selects a session model from %j', (input, expected) => {
  expect(resolveSessionModelSelection(input)).toEqual(expected);
});

test('offers Auto once, and only when both Opus and Sonnet are listed', () => {
  expect(getModelsWithAutoOption([...MODEL_REGISTRY, 'morph-auto'])).toEqual([
    MORPH_ROUTER_MODEL,
    ...MODEL_REGISTRY,
  ]);
  // Without a Sonnet in the list, even an Auto that was listed is removed.
  expect(getModelsWithAutoOption([AUTO, OPUS, HAIKU])).toEqual([OPUS, HAIKU]);
});

test("routes Auto to a connection's own models when they are unambiguous", () => {
  const own = resolveClaudeModelRoutingTargets(['x/claude-opus-4.7', { id: 'x/claude-sonnet-4.6' }]);
  expect(own.targets).toEqual({ opusModel: 'x/claude-opus-4.7', sonnetModel: 'x/claude-sonnet-4.6' });
  // The registry has two Opus rows, so Opus is ambiguous while Sonnet still resolves.
  expect(resolveClaudeModelRoutingTargets(MODEL_REGISTRY)).toEqual({
    ok: false,
    reason: 'ambiguous_route_target',
    targets: { sonnetModel: SONNET },
  });
  // The repeated id collapses to one Opus, which leaves Sonnet missing rather than Opus ambiguous.
  expect(resolveClaudeModelRoutingTargets([OPUS, OPUS])).toEqual({
    ok: false,
    reason: 'missing_route_target',
    targets: { opusModel: OPUS },
  });
});

// With nothing chosen, Haiku's 200,000 is still sent to the engine, since it does not exceed the
// smallest option, whereas Opus stays on Auto. An unknown model has no limit to clamp to, so its
// value passes unchanged.
test.each([
  [HAIKU, undefined, undefined, 200_000],
  [HAIKU, 500_000, 200_000, 200_000],
  [OPUS, undefined, undefined, undefined],
  [OPUS, 250_000, 250_000, 250_000],
  ['unknown', 1_000_000, 1_000_000, 1_000_000],
])('fits the compaction window of %s at %s', (modelId, contextWindowBeforeCompaction, clamped, forEngine) => {
  const choice = { modelId, contextWindowBeforeCompaction };
  expect(clampContextWindowBeforeCompactionForModel(choice)).toBe(clamped);
  expect(resolveSdkAutoCompactWindowForModel(choice)).toBe(forEngine);
});

// The fixed window starts at the third compaction. Haiku's 250,000 is clamped to 200,000, and an
// unknown model is treated as not large. A window already chosen is returned as it is, even 1M for
// Haiku.
test.each([
  [{ modelId: OPUS, compactionCount: 2 }, 'Auto'],
  [{ modelId: OPUS, compactionCount: 3 }, '500k'],
  [{ modelId: HAIKU, compactionCount: 3 }, '200k'],
  [{ modelId: 'unknown', compactionCount: 5 }, '250k'],
  [{ modelId: HAIKU, compactionCount: 5, contextWindowBeforeCompaction: 1_000_000 }, '1M'],
])('adapts the window of a long session: %j', (session, label) => {
  expect(
    formatContextWindowBeforeCompaction(resolveAdaptiveSessionContextWindowBeforeCompaction(session)),
  ).toBe(label);
});
