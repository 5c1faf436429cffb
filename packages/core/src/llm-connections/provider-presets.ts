/*
 * Holds the addresses and model lists of two preset providers, recognises connections that belong
 * to either, and builds the managed record of one. Recognition goes by slug or by endpoint, so a
 * numbered copy counts, and so does a renamed connection with the preset's base URL. The managed
 * record points at the proxy instead, and is recognised by its slug.
 */
import { stripTrailingSlashes } from '../links/strip-trailing-slashes';
import { getLlmConnectionTemplateSlug } from './connection-slug';
import { normalizeEndpoint } from './endpoint';
import type { LlmConnection } from './llm-connection';

export const MINIMAX_CONNECTION_SLUG = 'minimax';
export const MINIMAX_BASE_URL = 'https://api.minimax.io/anthropic';
export const MINIMAX_MANAGED_PROXY_PATH_SEGMENT = 'minimax';
export const MINIMAX_DEFAULT_MODEL = 'MiniMax-M3';
export const MINIMAX_SMALL_FAST_MODEL = 'MiniMax-M2.7-highspeed';
/**
 * Order matters: getMiniModel takes the first name with "highspeed", so the small fast model must
 * precede the other two.
 */
export const MINIMAX_MODELS: readonly string[] = [
  MINIMAX_DEFAULT_MODEL,
  'MiniMax-M2.7',
  MINIMAX_SMALL_FAST_MODEL,
  'MiniMax-M2.5',
  'MiniMax-M2.5-highspeed',
  'MiniMax-M2.1',
  'MiniMax-M2.1-highspeed',
  'MiniMax-M2',
];

export const SAIL_CONNECTION_SLUG = 'sail';
export const SAIL_BASE_URL = 'https://api.sailresearch.com';
export const SAIL_DEFAULT_MODEL = 'zai-org/GLM-5.2-FP8';
export const SAIL_SMALL_FAST_MODEL = 'google/gemma-4-31B-it';
/**
 * No name here has "haiku", "highspeed" or "fast", so getMiniModel falls back to the last entry.
 * The small model must therefore stay at the end.
 */
export const SAIL_MODELS: readonly string[] = [
  SAIL_DEFAULT_MODEL,
  'moonshotai/Kimi-K2.6',
  'deepseek-ai/DeepSeek-V4-Pro',
  'zai-org/GLM-5.1-FP8',
  'openai/gpt-oss-120b',
  'nvidia/NVIDIA-Nemotron-3-Super-120B-A12B-BF16',
  SAIL_SMALL_FAST_MODEL,
];

/** Pass an empty slug to classify a bare base URL. */
interface ConnectionAddress {
  slug: string;
  baseUrl?: string | null;
}

function matchesPreset({ slug, baseUrl }: ConnectionAddress, presetSlug: string, presetUrl: string): boolean {
  // A missing base URL normalises to null, which never equals a preset's endpoint, so then the
  // slug alone decides.
  return (
    getLlmConnectionTemplateSlug(slug) === presetSlug ||
    normalizeEndpoint(baseUrl) === normalizeEndpoint(presetUrl)
  );
}

export function isMiniMaxConnection(connection: ConnectionAddress): boolean {
  return matchesPreset(connection, MINIMAX_CONNECTION_SLUG, MINIMAX_BASE_URL);
}

export function isSailConnection(connection: ConnectionAddress): boolean {
  return matchesPreset(connection, SAIL_CONNECTION_SLUG, SAIL_BASE_URL);
}

/** The canonical record of the MiniMax connection that runs through the managed model proxy. */
export function createManagedMiniMaxConnection(proxyUrl: string, createdAt: number): LlmConnection {
  // The proxy URL loses its end slashes so that the join has exactly one. The model list is
  // copied, so a change to the record cannot reach the shared preset.
  return {
    slug: MINIMAX_CONNECTION_SLUG,
    name: 'MiniMax (Managed by Ostral)',
    providerType: 'anthropic_compat',
    authType: 'managed',
    baseUrl: `${stripTrailingSlashes(proxyUrl)}/${MINIMAX_MANAGED_PROXY_PATH_SEGMENT}`,
    models: [...MINIMAX_MODELS],
    defaultModel: MINIMAX_DEFAULT_MODEL,
    createdAt,
  };
}
