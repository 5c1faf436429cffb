/*
 * Puts together the MCP servers of a turn and answers questions about them: which may run, which
 * hold the browser profile, and which folders they were given. The user's sources are filtered by
 * the workspace's switch before they are merged with the product's servers, so the switch cannot
 * remove a session server. What is logged of a source goes through `withoutCredentials` first.
 */
import { statSync } from 'node:fs';
import { basename, isAbsolute } from 'node:path';
import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk';
import { CHROME_BROWSER_SERVER_KEY, PLAYWRIGHT_PROFILE_PROXY } from '@ostral/core/local-mcp/server-key';
import { debug } from '../../logging/debug';
import { isLocalMcpEnabled } from '../../workspaces/workspace-config';
import type { BackendConfig } from '../backend-config';
import { logTurnStep } from '../turn-timing';
import { filterMcpServersForMiniAgent, isMiniAgent, MINI_AGENT_MCP_KEYS } from './mini-agent';

export type McpServerMap = Record<string, McpServerConfig>;

/** The product's own stdio servers, which the workspace's switch for local servers does not govern. */
const BUILT_IN_STDIO_SERVER_KEYS = new Set([CHROME_BROWSER_SERVER_KEY]);

export function filterStdioMcpServers(
  servers: McpServerMap,
  localMcpEnabled: boolean,
): { servers: McpServerMap; skipped: string[] } {
  // Hands back the same map, not a copy.
  if (localMcpEnabled) return { servers, skipped: [] };
  const skipped = Object.keys(servers).filter(
    (key) => servers[key]?.type === 'stdio' && !BUILT_IN_STDIO_SERVER_KEYS.has(key),
  );
  for (const key of skipped)
    debug(`[filterMcpServers] Filtering out stdio server "${key}" (local MCP disabled)`);
  return {
    servers: Object.fromEntries(Object.entries(servers).filter(([key]) => !skipped.includes(key))),
    skipped,
  };
}

/** Only one process can have a browser profile open, and a spare may never use it. */
export function withoutProfileHolders(servers: McpServerMap = {}): McpServerMap {
  // Only servers that are started by a command have arguments. Comparing the last part of each
  // argument finds the proxy script in whatever folder it is installed.
  const holdsProfile = (server: McpServerConfig) =>
    'command' in server && server.args?.some((argument) => basename(argument) === PLAYWRIGHT_PROFILE_PROXY);
  return Object.fromEntries(Object.entries(servers).filter(([, server]) => !holdsProfile(server)));
}

function isFolder(path: string): boolean {
  try {
    // A relative argument is no folder here, even if one of that name exists: it would be looked
    // up from this process's working folder. A path that does not exist makes `statSync` throw,
    // which counts as no.
    return isAbsolute(path) && statSync(path).isDirectory();
  } catch {
    return false;
  }
}

/** The folders that the servers were given. One that asks its client for the allowed folders would refuse all others. */
export function foldersOfServers(servers: McpServerMap): string[] {
  const { [CHROME_BROWSER_SERVER_KEY]: _browser, ...others } = withoutProfileHolders(servers);
  // `|| []` covers servers without a command as well as those without arguments. Of `--root` and
  // `/data`, only the second can pass the filter below.
  const given = Object.values(others).flatMap((server) => ('command' in server && server.args) || []);
  return given.filter(isFolder);
}

/**
 * Keeps the names, so that the log still shows which variables and headers were set.
 */
const redact = (values: Record<string, string> = {}) =>
  Object.fromEntries(Object.keys(values).map((name) => [name, '[REDACTED]']));

/** Arguments are left out too: people put keys there. */
function withoutCredentials(server: McpServerConfig): object {
  if ('command' in server) return { type: 'stdio', command: server.command, env: redact(server.env) };
  if (!('url' in server)) return { type: server.type };
  // An address that cannot be parsed gives null and is logged as such, without an exception.
  // Origin and path leave out the query and any user name or password, so `/mcp?key=1` ends at
  // `/mcp`.
  const url = URL.parse(server.url);
  return { type: server.type, url: url && url.origin + url.pathname, headers: redact(server.headers) };
}

/** The servers of one turn: the product's tools, the documentation, then the user's sources. */
export function buildTurnMcpServers(
  config: BackendConfig,
  sessionServers: McpServerMap | undefined,
  sourceServers: McpServerMap,
): McpServerMap | undefined {
  // Undefined, unlike an empty map, tells the caller that MCP is off altogether.
  if (config.mcpMode === 'none') {
    debug('[send] MCP is off for this agent');
    logTurnStep('agent.mcp-built', config.session?.id, { mcpCount: 0, sourceMcpCount: 0 });
    return undefined;
  }

  const sources = filterStdioMcpServers(sourceServers, isLocalMcpEnabled(config.workspace.rootPath)).servers;
  for (const [key, server] of Object.entries(sources))
    debug(`[send] Source MCP server ${key}:`, withoutCredentials(server));

  const docs: McpServerMap = config.docsMcpUrl
    ? { 'tarnovels-docs': { type: 'http', url: config.docsMcpUrl } }
    : {};
  // Where two share a key, the later one wins: a source over the documentation, and both over a
  // session server.
  const all = { ...sessionServers, ...docs, ...sources };
  // Filtered after the merge, so a mini agent loses the user's sources too, unless their key is on
  // its list.
  const servers = isMiniAgent(config) ? filterMcpServersForMiniAgent(all, MINI_AGENT_MCP_KEYS) : all;
  // Sources are counted before the mini agent's filter, so their number can exceed the total: with
  // the session server and two sources, a mini agent logs 1 server and 2 sources.
  logTurnStep('agent.mcp-built', config.session?.id, {
    mcpCount: Object.keys(servers).length,
    sourceMcpCount: Object.keys(sources).length,
  });
  return servers;
}
