/*
 * Pins how base URLs are normalised, how presets are recognised, how a stored connection is
 * reconciled with the model registry, and how a model is picked on it. The tables call the helpers
 * directly with small made-up lists. The one shared connection is spread into new objects, so no
 * case depends on another.
 */
import { expect, test } from 'vitest';
import { getMiniModel, reconcileLlmConnection, resolveModelOn } from './connection-models';
import { generateSlug, isValidSlug } from './connection-slug';
import { normalizeEndpoint } from './endpoint';
import type { LlmConnection } from './llm-connection';
import { isMiniMaxConnection, MINIMAX_BASE_URL, MINIMAX_MODELS } from './provider-presets';

const anthropic: LlmConnection = {
  slug: 'a',
  name: 'A',
  providerType: 'anthropic',
  authType: 'api_key',
  createdAt: 1,
};

// The first row loses the default port, the query, the fragment and both end slashes, while its
// path keeps its case. The third does not parse as a URL, so it is only trimmed and stripped of
// slashes.
test.each([
  ['HTTPS://Example.com:443/Api//?key=1#top', 'https://example.com/Api'],
  ['https://example.com/', 'https://example.com'],
  [' not a url// ', 'not a url'],
  ['  ', null],
])('normalises the endpoint %j', (baseUrl, expected) => {
  expect(normalizeEndpoint(baseUrl)).toBe(expected);
});

test('recognises a preset by its template slug or its endpoint', () => {
  expect(isMiniMaxConnection({ slug: 'minimax-3' })).toBe(true);
  // An empty slug leaves only the endpoint to match, and the extra slash is normalised away.
  expect(isMiniMaxConnection({ slug: '', baseUrl: `${MINIMAX_BASE_URL}/` })).toBe(true);
  expect(isMiniMaxConnection({ slug: 'claude' })).toBe(false);
});

test("replaces an Anthropic connection's models by the registry, keeping reported windows", () => {
  const { models } = reconcileLlmConnection({
    ...anthropic,
    models: ['claude-opus-4-6', { id: 'claude-sonnet-4-6[1m]', contextWindow: 900_000 }],
  });
  // The window lands on the third row because the result follows the registry's order, not that of
  // the stored list.
  expect(models?.map((model) => typeof model === 'object' && model.contextWindow)).toEqual([
    undefined,
    undefined,
    900_000,
    undefined,
  ]);
});

// A default that the registry lacks becomes the factory default, but a compatible provider keeps
// the same id untouched.
test.each([
  ['anthropic', 'claude-opus-4-8[1m]', 'claude-opus-4-8'],
  ['anthropic', 'claude-opus-4-6', 'ostral-morph-router'],
  ['anthropic', ' morph-auto ', 'ostral-morph-router'],
  ['anthropic_compat', 'claude-opus-4-6', 'claude-opus-4-6'],
] as const)('reconciles the default of an %s connection: %j', (providerType, defaultModel, expected) => {
  expect(reconcileLlmConnection({ ...anthropic, providerType, defaultModel }).defaultModel).toBe(expected);
});

// "haiku" is sought through the whole list, names included, before "fast" is tried, so the second
// entry wins over "x-fast". "breakfast" holds "fast" only inside a word, so the last model is
// taken.
test.each([
  [['x-fast', { id: 'small', name: 'Haiku' }], 'small'],
  [[...MINIMAX_MODELS], 'MiniMax-M2.7-highspeed'],
  [['breakfast', 'last'], 'last'],
  [[], undefined],
])('picks the small model of %j', (models, expected) => {
  expect(getMiniModel({ models })).toBe(expected);
});

// Where no model shares the family of the choice, the default is resolved in its place:
// "claude-opus-4-7" on "a" and "b" gives "b". A default equal to the choice would recurse forever,
// so there a registry id takes the first listed model and an unknown one, "own-name", stays.
test.each([
  ['claude-opus-4-7', ['gpt', 'anthropic/claude-opus-4.5', 'x'], 'x', 'anthropic/claude-opus-4.5'],
  ['claude-opus-4-7', ['a', 'b'], 'b', 'b'],
  ['claude-haiku-4-5-20251001', ['a', 'claude-opus-4-7'], 'ostral-morph-router', 'claude-opus-4-7'],
  ['ostral-morph-router', ['x', 'x/claude-opus-4.7'], 'x', 'x/claude-opus-4.7'],
  ['ostral-morph-router', ['a', 'b'], 'ostral-morph-router', 'a'],
  ['claude-opus-4-7', ['a', 'claude-opus-4-7[1m]'], 'a', 'claude-opus-4-7'],
  ['claude-opus-4-7', undefined, 'a', 'claude-opus-4-7'],
  ['own-name', ['a', 'b'], 'b', 'b'],
  ['own-name', ['a'], 'own-name', 'own-name'],
  ['x/claude-haiku-4.5', ['claude-opus-4-7', 'claude-haiku-4-5'], 'claude-opus-4-7', 'claude-haiku-4-5'],
  ['haiku', ['x/claude-opus-4.5', 'x/claude-haiku-4.5'], 'x/claude-opus-4.5', 'x/claude-haiku-4.5'],
  ['haiku', ['a'], 'a', 'haiku'],
  ['haiku', ['old-haiku', 'haiku'], 'haiku', 'haiku'],
  [undefined, ['a'], 'a', undefined],
])('%s on a connection with %j and the default %s is %s', (choice, models, defaultModel, expected) => {
  expect(resolveModelOn({ models, defaultModel }, choice)).toBe(expected);
});

test('makes and checks slugs', () => {
  expect(generateSlug('--My Claude (work)')).toBe('my-claude-work');
  expect(['a', 'a-1', 'a-', '-a', 'A', ''].filter(isValidSlug)).toEqual(['a', 'a-1']);
});
