/*
 * Describes which parts of the configuration file can be used, for loading and for telling whether
 * a file is whole. Bad optional values read as absent, and a bad list entry is dropped without its
 * neighbours. The workspace list alone is required: if it is missing or no list, the whole file is
 * refused. Unknown keys pass through, so a load followed by a save keeps them.
 */
import { lenient, lenientList } from '@ostral/core/json/lenient';
import { LLM_AUTH_TYPES, LLM_PROVIDER_TYPES } from '@ostral/core/llm-connections/llm-connection';
import { z } from 'zod';

/**
 * Refuses the empty string too, so an entry with an empty id, path or slug is dropped.
 */
const text = z.string().min(1);
const optionalText = lenient(z.string());
const optionalNumber = lenient(z.number());
const textByKey = lenient(z.record(z.string(), z.string()));

/**
 * Only the id and the path are essential; a bad name becomes "" and a bad creation time 0.
 */
const workspace = z.looseObject({
  id: text,
  name: z.string().catch(''),
  rootPath: text,
  createdAt: z.number().catch(0),
  lastAccessedAt: optionalNumber,
});

/**
 * Either a bare model id or an object with details.
 */
const model = z.union([
  text,
  z.looseObject({
    id: text,
    name: optionalText,
    shortName: optionalText,
    description: optionalText,
    provider: optionalText,
    contextWindow: optionalNumber,
  }),
]);

/**
 * An unknown provider or sign-in type drops the connection, whereas a missing or empty name is
 * replaced by the slug.
 */
const connection = z
  .looseObject({
    slug: text,
    name: optionalText,
    providerType: z.enum(LLM_PROVIDER_TYPES),
    authType: z.enum(LLM_AUTH_TYPES),
    // Strict: without its address the connection would send its key to another provider.
    baseUrl: z
      .string()
      .nullish()
      .transform((url) => url ?? undefined),
    models: lenient(lenientList(model)),
    defaultModel: optionalText,
    createdAt: z.number().catch(0),
    lastUsedAt: optionalNumber,
    limitReachedUntil: optionalNumber,
  })
  .transform((record) => ({ ...record, name: record.name || record.slug }));

/**
 * "config.json" as far as it can be used. Malformed entries and members are left out; the settings
 * are checked as each is read.
 */
export const configSchema = z.looseObject({
  workspaces: lenientList(workspace),
  defaultWorkspaceId: z.string().nullish().catch(null),
  activeWorkspaceId: z.string().nullish().catch(null),
  savedIn: optionalText,
  llmConnections: lenient(lenientList(connection)),
  defaultLlmConnection: optionalText,
  dismissedUpdateVersion: optionalText,
  preUpdateVersion: optionalText,
  preUpdateStartedAt: optionalNumber,
  heartbeatSessionIds: textByKey,
  heartbeatSessionId: optionalText,
  configMigrations: textByKey,
});
