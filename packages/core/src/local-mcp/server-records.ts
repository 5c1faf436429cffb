/*
 * Defines the shapes of local MCP servers, their statuses and the parameters of two requests as
 * Zod schemas, and infers the static types from them so that both change together. Entries and
 * statuses share the fields `scope`, `path`, `key` and `configFingerprint`, by which
 * statusBelongsToEntry pairs them. A comparator puts entries in a fixed order for display or
 * lookup by key.
 */
import { z } from 'zod';

/**
 * Refuses "" but lets a string of blanks through, since nothing is trimmed.
 */
const nonEmpty = z.string().min(1);
const scope = z.enum(['workspace', 'global']);

/** One of the two "mcp.json" files. */
export const localMcpScopedPathSchema = z.object({ scope, path: nonEmpty, workspaceId: nonEmpty.optional() });

const credentialSlotSchema = z.object({
  /** Such as "env.API_KEY", "headers.Authorization", "url.password" or "url.query.token". */
  location: nonEmpty,
  state: z.enum(['credential_ref', 'placeholder', 'legacy_plaintext']),
});

/**
 * As a plain object schema it drops keys that it does not know, so a new field has to be added
 * here before it survives parsing.
 */
const serverEntrySchema = z.object({
  key: nonEmpty,
  scope,
  path: nonEmpty,
  configFingerprint: nonEmpty,
  editToolsDisabled: z.boolean(),
  transport: z.enum(['stdio', 'http', 'sse']),
  /** The command line or URL, with its secrets redacted. */
  preview: z.string(),
  redactedConfig: z.record(z.string(), z.unknown()),
  effective: z.boolean(),
  effectiveState: z.enum(['active', 'overridden', 'disabled']),
  disabledReason: z.literal('local_mcp_disabled').optional(),
  overriddenBy: localMcpScopedPathSchema.optional(),
  credentialSlots: z.array(credentialSlotSchema).optional(),
});

const toolSnapshotSchema = z.object({
  name: z.string(),
  description: z.string().optional(),
  classification: z.enum(['read', 'edit', 'unknown']).optional(),
  classificationEvidence: z.string().optional(),
});

/**
 * `as const` keeps the literal strings, from which both the enum in the diagnostic and
 * LocalMcpFailureReason are made. A reason added here reaches both.
 */
const FAILURE_REASONS = [
  'config_invalid',
  'credential_missing',
  'credential_expired',
  'credential_store_unavailable',
  'auth_required',
  'timeout',
  'response_too_large',
  'missing_dependency',
  'process_start_failed',
  'http_5xx',
  'network',
  'empty_tools',
  'unknown',
] as const;

const diagnosticSchema = z.object({
  message: z.string(),
  reason: z.enum(FAILURE_REASONS).optional(),
  detail: z.string().optional(),
  errorClass: z.string().optional(),
  authUrl: z.object({ url: z.string(), warnings: z.array(z.string()) }).optional(),
});

/**
 * The first five required fields say which entry, in which workspace and with which configuration,
 * was looked at. The rest is what was found.
 */
const serverStatusSchema = z.object({
  workspaceId: nonEmpty,
  scope,
  path: nonEmpty,
  key: nonEmpty,
  configFingerprint: nonEmpty,
  credentialVersion: z.string().optional(),
  status: z.enum([
    'unchecked',
    'checking',
    'connected',
    'disabled',
    'overridden',
    'parse_error',
    'config_error',
    'missing_dependency',
    'needs_auth',
    'start_failed',
    'unavailable',
    'degraded',
  ]),
  source: z.enum(['manual_check', 'cache', 'config', 'runtime']),
  checkedAt: z.number(),
  toolCount: z.number().optional(),
  tools: z.array(toolSnapshotSchema).optional(),
  /** The names of those that agents do not get, since the model provider refuses their parameters' names. */
  refusedTools: z.array(z.string()).optional(),
  diagnostic: diagnosticSchema.optional(),
});

/**
 * Each part is checked by itself. Whether the status was made for this very server is a question
 * for statusBelongsToEntry.
 */
export const localMcpReconnectServerParamsSchema = z.object({
  workspaceId: nonEmpty,
  server: serverEntrySchema,
  status: serverStatusSchema,
});

export const localMcpCredentialHelpParamsSchema = z.object({
  workspaceId: nonEmpty,
  server: serverEntrySchema,
  slot: nonEmpty,
});

export type LocalMcpFailureReason = (typeof FAILURE_REASONS)[number];

export type LocalMcpScopedPathParams = z.infer<typeof localMcpScopedPathSchema>;
export type LocalMcpCredentialSlot = z.infer<typeof credentialSlotSchema>;
export type LocalMcpServerEntry = z.infer<typeof serverEntrySchema>;
export type LocalMcpToolSnapshot = z.infer<typeof toolSnapshotSchema>;
export type LocalMcpStatusDiagnostic = z.infer<typeof diagnosticSchema>;
export type LocalMcpServerStatus = z.infer<typeof serverStatusSchema>;
export type LocalMcpReconnectServerParams = z.infer<typeof localMcpReconnectServerParamsSchema>;
export type LocalMcpCredentialHelpParams = z.infer<typeof localMcpCredentialHelpParamsSchema>;

/**
 * Lower numbers come first. The keys must cover each `effectiveState` and each `scope`, or the
 * subtraction in the comparator would not compile.
 */
const STATE_ORDER = { active: 0, disabled: 1, overridden: 2 };
const SCOPE_ORDER = { workspace: 0, global: 1 };

/**
 * A difference of 0 falls through `||` to the next criterion: key, then state, then scope. For two
 * entries named "search", an active global one precedes an overridden workspace one, as 0 - 2 is
 * negative and the scope is not reached.
 */
export function compareLocalMcpServerEntries(a: LocalMcpServerEntry, b: LocalMcpServerEntry): number {
  return (
    a.key.localeCompare(b.key) ||
    STATE_ORDER[a.effectiveState] - STATE_ORDER[b.effectiveState] ||
    SCOPE_ORDER[a.scope] - SCOPE_ORDER[b.scope]
  );
}

/** A status stops describing an entry as soon as the entry's configuration changes. */
export function statusBelongsToEntry(
  status: LocalMcpServerStatus,
  entry: LocalMcpServerEntry,
  workspaceId: string,
): boolean {
  // The workspace is compared separately because an entry has no such field.
  const identity = ['scope', 'path', 'key', 'configFingerprint'] as const;
  return status.workspaceId === workspaceId && identity.every((field) => status[field] === entry[field]);
}
