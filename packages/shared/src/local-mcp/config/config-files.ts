/*
 * Finds and reads the MCP server configuration, which can exist once globally and once per
 * workspace. Reading turns each outcome into a result value: parsed, missing or invalid. Loading
 * builds on that, logs what it has to skip and merges both scopes into one map, so a broken file
 * costs its own servers but does not stop the load.
 */
import { join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import {
  type McpConfigFile,
  type McpServerConfig,
  parseMcpConfigFile,
} from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpScopedPathParams } from '@ostral/core/local-mcp/server-records';
import { getConfigDir } from '../../config/config-dir';
import { readJsonFileSync } from '../../files/read-json';
import { mainLog } from '../../logging/logger';
import { getWorkspacePath } from '../../workspaces/workspace-paths';

const FILE_NAME = 'mcp.json';

export interface WorkspaceLocation {
  workspaceRootPath?: string;
}

/**
 * Check ok first, then reason: only an invalid file has an error text.
 */
export type McpConfigReadResult =
  | { ok: true; path: string; config: McpConfigFile }
  | { ok: false; path: string; reason: 'missing' }
  | { ok: false; path: string; reason: 'invalid'; error: string };

/**
 * A function, so the configuration folder is looked up at each use and not once at import.
 */
const globalConfigPath = () => join(getConfigDir(), FILE_NAME);

export function getLocalMcpConfigPaths(
  workspaceId: string,
  { workspaceRootPath = getWorkspacePath(workspaceId) }: WorkspaceLocation = {},
): Record<LocalMcpScope, LocalMcpScopedPathParams> {
  return {
    global: { scope: 'global', path: globalConfigPath() },
    workspace: { scope: 'workspace', path: join(workspaceRootPath, FILE_NAME), workspaceId },
  };
}

/**
 * Faults in reading or parsing come back as a result. Only ENOENT counts as missing; a file that
 * exists but cannot be read is invalid.
 */
export function readMcpConfigFile(path: string): McpConfigReadResult {
  try {
    const parsed = parseMcpConfigFile(readJsonFileSync(path));
    return parsed.ok ? { ...parsed, path } : { ...parsed, path, reason: 'invalid' };
  } catch (error) {
    if (getErrorCode(error) === 'ENOENT') return { ok: false, path, reason: 'missing' };
    return { ok: false, path, reason: 'invalid', error: describeReadFailure(error) };
  }
}

/** The JSON parser quotes the text around a fault, and here that text may be a secret. */
export function describeReadFailure(error: unknown): string {
  // For example, `Unexpected token 'a', "abc" is not valid JSON` becomes `Unexpected token 'a' in
  // JSON`. The s flag lets the quoted text span several lines.
  return toErrorMessage(error).replace(/, (?:\.\.\.)?".*"(?:\.\.\.)? is not valid JSON$/s, ' in JSON');
}

/** One line for each entry that is skipped. */
export function describeInvalidServers({ invalidServers }: McpConfigFile): string[] {
  return Object.entries(invalidServers).map(([key, problem]) => `"${key}" (${problem})`);
}

/**
 * A missing file is logged only at debug level, while an invalid one gives a warning. Both yield
 * no servers.
 */
function mcpServersOrEmpty(read: McpConfigReadResult): Record<string, McpServerConfig> {
  if (read.ok) {
    const skipped = describeInvalidServers(read.config);
    if (skipped.length > 0) mainLog.warn(`[mcp-config] Skipping in ${read.path}:`, skipped.join(', '));
    return read.config.mcpServers;
  }
  if (read.reason === 'missing') mainLog.debug(`[mcp-config] No config at ${read.path}`);
  else mainLog.warn(`[mcp-config] Failed to parse ${read.path}:`, read.error);
  return {};
}

/** The global servers, of which a workspace's entry replaces the one of the same key whole, even with a faulty one. */
export function loadUserMcpServers(
  workspaceId?: string,
  location?: WorkspaceLocation,
): Record<string, McpServerConfig> {
  const global = mcpServersOrEmpty(readMcpConfigFile(globalConfigPath()));
  if (!workspaceId) return global;
  const read = readMcpConfigFile(getLocalMcpConfigPaths(workspaceId, location).workspace.path);
  const merged = { ...global, ...mcpServersOrEmpty(read) };
  // If "db" is valid globally but faulty in the workspace, it is dropped, so the global server
  // does not silently take the place of the one meant to override it. When the workspace file as a
  // whole is missing or invalid, the global servers all stay.
  if (read.ok) for (const key of Object.keys(read.config.invalidServers)) delete merged[key];
  return merged;
}
