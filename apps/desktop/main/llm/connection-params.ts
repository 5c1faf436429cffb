/*
 * Zod schemas for the parameters of connection requests, several of them built on `slugParams`.
 */
import { LLM_AUTH_TYPES, LLM_PROVIDER_TYPES } from '@ostral/core/llm-connections/llm-connection';
import { z } from 'zod';

export const slugParams = z.object({ slug: z.string().min(1) });

/**
 * A model is a bare id or an object with an id, whose further fields are kept.
 */
const models = z.array(z.union([z.string(), z.looseObject({ id: z.string().min(1) })]));

export const createParams = slugParams.extend({
  name: z.string().min(1),
  providerType: z.enum(LLM_PROVIDER_TYPES),
  authType: z.enum(LLM_AUTH_TYPES),
  baseUrl: z.string().optional(),
  models: models.optional(),
  defaultModel: z.string().optional(),
  createdAt: z.number().optional(),
  lastUsedAt: z.number().optional(),
});

/**
 * `null` is accepted beside an omitted field, so a request can tell an emptied value from one it
 * does not mention.
 */
const clearable = {
  baseUrl: z.string().nullish(),
  models: models.nullish(),
  defaultModel: z.string().nullish(),
};

/**
 * `partial()` makes the slug optional as well, so the required one has to be put back after it.
 */
export const updateParams = createParams
  .partial()
  .extend({ ...slugParams.shape, ...clearable, lastUsedAt: z.number().nullish() });

export const setupParams = slugParams.extend({
  ...clearable,
  name: z.string().optional(),
  credential: z.string().optional(),
});

export const testApiParams = z.object({
  apiKey: z.string().min(1),
  baseUrl: z.string().optional(),
  models: z.array(z.string()).optional(),
});

export const exchangeParams = z.object({
  code: z.string().min(1),
  slug: z.string().min(1).default('claude-max'),
});
