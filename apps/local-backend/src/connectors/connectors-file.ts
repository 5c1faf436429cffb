import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseDisplaySlug } from '@ostral/core/integrations/display-slug';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { z } from 'zod';
import { ApiError } from '../http/api-error';

const connectorSchema = z.object({
  slug: z
    .string()
    .regex(/^[a-z][a-z0-9-]*$/, 'Use lower-case letters, digits and hyphens')
    .refine((slug) => !parseDisplaySlug(slug), 'A hyphen and a number at the end would name an account'),
  name: z.string().min(1),
  url: z.url({ protocol: /^https?$/ }),
  /** A plain value, or the variable that holds a secret one. */
  headers: z
    .record(
      z.string(),
      z.union([z.string(), z.object({ variable: z.string(), prefix: z.string().default('') })]),
    )
    .default({}),
  /** The addresses or numbers of the account behind the server, so that a reply leaves the user out of its Cc. */
  selfIdentifiers: z.array(z.string()).optional(),
  tagline: z.string().optional(),
  icon: z.string().default(''),
  category: z.string().default(''),
  keywords: z.array(z.string()).default([]),
});

const fileSchema = z.object({
  connectors: z
    .array(connectorSchema)
    .refine((all) => new Set(all.map(({ slug }) => slug)).size === all.length, 'Each slug must be unique')
    .default([]),
});

export type Connector = z.output<typeof connectorSchema>;

/** The MCP servers that the owner offers as apps. Read at each use, so an edit needs no restart. */
export function readConnectors(dataDir: string): Connector[] {
  const path = join(dataDir, 'connectors.json');
  if (!existsSync(path)) return [];
  try {
    return fileSchema.parse(safeJsonParse(readFileSync(path, 'utf8'))).connectors;
  } catch (error) {
    const reason = error instanceof z.ZodError ? z.prettifyError(error) : 'It is not valid JSON.';
    // Not a 5xx, which every turn would wait to try again.
    throw new ApiError(422, 'invalid_connectors', `Mend ${path} and try again. ${reason}`);
  }
}
