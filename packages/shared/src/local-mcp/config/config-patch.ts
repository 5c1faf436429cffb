/*
 * Works out what a config file would look like after one server is added, changed or removed,
 * without writing anything. The edited entry may come from a redacted view, so its markers are
 * first swapped for the stored values. The result then goes through the parser again, and the
 * patch pairs the file as it was with the file as it would become. Each refusal is a thrown error
 * whose message is the sentence to show.
 */
import { isRecord } from '@ostral/core/json/is-record';
import type { McpPatchOperation } from '@ostral/core/local-mcp/change-review';
import {
  findMcpServer,
  type McpConfigFile,
  type McpServerConfig,
  parseMcpConfigFile,
} from '@ostral/core/local-mcp/mcp-config';
import { redactMcpConfig } from '../secrets/redact-config';
import { REDACTED_VALUE } from '../secrets/secret-rules';

export const REDACTED_MCP_CONFIG_WRITE_ERROR_MESSAGE = 'Replace redacted values before writing this config';

export interface McpConfigPatch {
  operation: McpPatchOperation;
  key: string;
  before: McpConfigFile;
  after: McpConfigFile;
}

interface PatchInput {
  parsed: McpConfigFile;
  operation: McpPatchOperation;
  key: string;
  config?: McpServerConfig;
}

function memberOf(value: unknown, key: string | number): unknown {
  // A number looks only into arrays and a string only into records, so a draft whose shape differs
  // from the stored entry finds undefined there.
  if (typeof key === 'number') return Array.isArray(value) ? value[key] : undefined;
  return isRecord(value) ? value[key] : undefined;
}

/** Puts the stored value back wherever the draft still shows it redacted, and refuses any other marker. */
function resolveRedactedDraftValue(draft: unknown, existing: unknown, redactedExisting: unknown): unknown {
  const resolveMember = (member: unknown, key: string | number) =>
    resolveRedactedDraftValue(member, memberOf(existing, key), memberOf(redactedExisting, key));
  if (Array.isArray(draft)) return draft.map(resolveMember);
  if (isRecord(draft))
    return Object.fromEntries(
      Object.entries(draft).map(([key, member]) => [key, resolveMember(member, key)]),
    );
  if (typeof draft !== 'string' || !draft.includes(REDACTED_VALUE)) return draft;
  // The marker must match the redacted text at the same position. An argument moved from index 1
  // to 2 is compared with what was stored at 2, so its marker is refused unless the redacted text
  // there is identical. A new server has nothing stored, so any marker in it throws.
  if (draft !== redactedExisting) throw new Error(REDACTED_MCP_CONFIG_WRITE_ERROR_MESSAGE);
  return existing;
}

/** The file with one entry set in its place, or removed. Throws when the result is no valid file. */
export function withMcpServer(file: McpConfigFile, key: string, entry: unknown): McpConfigFile {
  const mcpServers: Record<string, unknown> = { ...file.raw.mcpServers, [key]: entry };
  // Spreading an undefined entry still leaves the key present, so a removal has to delete it.
  if (entry === undefined) delete mcpServers[key];
  const next = parseMcpConfigFile({ ...file.raw, mcpServers });
  if (!next.ok) throw new Error(next.error);
  // Only the edited key is checked, so another entry that is invalid does not block this change.
  const problem = next.config.invalidServers[key];
  if (problem) throw new Error(problem);
  return next.config;
}

/** Throws the sentence to show when the change cannot be made. The input is never changed. */
export function deriveMcpConfigPatch({ parsed, operation, key, config }: PatchInput): McpConfigPatch {
  const existing = findMcpServer(parsed, key);
  // Looks at the raw keys, so a name whose entry did not parse still counts as taken.
  if (operation === 'add' && Object.hasOwn(parsed.raw.mcpServers ?? {}, key))
    throw new Error(`MCP server "${key}" already exists`);
  if (operation !== 'add' && !existing) throw new Error(`MCP server "${key}" does not exist`);
  if (operation !== 'remove' && !config) throw new Error('MCP server config is required');

  const entry =
    operation === 'remove'
      ? undefined
      : resolveRedactedDraftValue(config, existing, existing && redactMcpConfig(existing));
  return { operation, key, before: parsed, after: withMcpServer(parsed, key, entry) };
}
