/*
 * Describes which parsed settings of a connected source are accepted. The exported schema nests
 * one for the MCP connection and one for card actions, and core theme code judges the color.
 * Refinements cover what single fields cannot express: which connection fields belong together,
 * and that the optional `mcp` must be there after all.
 */
import { INVALID_SLUG_MESSAGE, SLUG_PATTERN } from '@ostral/core/skills/skill-slug';
import { getEntityColorProblems } from '@ostral/core/themes/entity-color';
import { z } from 'zod';

const text = z.string().min(1);
const timestamp = z.int().min(0);

/**
 * Without a `transport` the URL rule applies, so a lone `command` fails unless `transport` is
 * 'stdio'. An empty `command` passes its field check but is falsy, so the refinement turns it
 * down.
 */
const McpConnectorConfigSchema = z
  .object({
    transport: z.enum(['http', 'sse', 'stdio']).optional(),
    url: z.url().optional(),
    authType: z.enum(['oauth', 'bearer', 'none']).optional(),
    clientId: z.string().optional(),
    /** The command is a script that ships with the application. */
    bundled: z.boolean().optional(),
    command: z.string().optional(),
    args: z.array(z.string()).optional(),
    env: z.record(z.string(), z.string()).optional(),
  })
  .refine(
    (mcp) => (mcp.transport === 'stdio' ? mcp.command : mcp.url && mcp.authType),
    'MCP config requires either (url + authType) for HTTP/SSE or (command) for stdio transport',
  );

/**
 * The handler's `type` decides what else it must carry: 'mcp' needs `tool`, 'open' needs
 * `urlTemplate`, 'copy' needs nothing.
 */
const ConnectorCardActionSchema = z.object({
  label: text,
  variant: z.enum(['primary', 'secondary']),
  handler: z.discriminatedUnion('type', [
    z.object({ type: z.literal('mcp'), tool: z.string() }),
    z.object({ type: z.literal('copy') }),
    z.object({ type: z.literal('open'), urlTemplate: z.string() }),
  ]),
});

const entityColor = z.unknown().superRefine((value, context) => {
  // Every problem becomes an issue of its own, since `z.unknown()` itself rejects nothing.
  for (const problem of getEntityColorProblems(value)) context.addIssue(problem);
});

/** "config.json" in the folder of a connected source. */
export const ConnectorConfigSchema = z
  .object({
    id: text,
    name: text,
    slug: z.string().regex(SLUG_PATTERN, INVALID_SLUG_MESSAGE),
    enabled: z.boolean(),
    templateSlug: z.string().regex(SLUG_PATTERN).optional(),
    provider: text,
    type: z.literal('mcp'),
    mcp: McpConnectorConfigSchema.optional(),
    brand: z.object({ color: entityColor.optional() }).optional(),
    cards: z
      .array(z.object({ type: text, label: text, icon: text, actions: z.array(ConnectorCardActionSchema) }))
      .optional(),
    isAuthenticated: z.boolean().optional(),
    lastTestedAt: timestamp.optional(),
    account: z.object({ email: z.email(), displayName: text, resolvedAt: timestamp }).partial().optional(),
    createdAt: timestamp.optional(),
    updatedAt: timestamp.optional(),
  })
  .refine(({ mcp }) => mcp, 'Config must include mcp configuration');
