import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk';
import {
  type LocalMcpServerEntry,
  type LocalMcpServerStatus,
  statusBelongsToEntry,
} from '@ostral/core/local-mcp/server-records';
import { formatQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { sessionLog } from '@ostral/shared/logging/logger';
import { isLocalMcpEnabled } from '@ostral/shared/workspaces/workspace-config';
import type {
  LocalMcpPort,
  LocalMcpStatusPort,
  StoredUserServerConfig,
  UserServerIdentity,
  UserServerInspection,
} from '../ports';

const MCP_LAUNCH_HEALTH_TIMEOUT_MS = 10_000;

export interface UserServerSet {
  /** Ready to launch: their credentials are filled in. */
  userServers: McpServerMap;
  userServerEntries: Record<string, LocalMcpServerEntry>;
  /** Left out of this turn for failing the health check or the credential check. */
  skippedUserServerEntries: Record<string, LocalMcpServerEntry>;
  /** Qualified names of the tools that may edit, on servers whose edit tools are disabled. */
  localMcpDisallowedTools: string[];
  /** Left out because their edit tools are disabled and it is not known which those are. */
  localMcpEditPolicySkippedServers: string[];
}

export function userServerIdentity(
  workspaceId: string,
  { scope, path, key, configFingerprint }: LocalMcpServerEntry,
): UserServerIdentity {
  return { workspaceId, scope, path, key, configFingerprint };
}

/** For telemetry: which servers were launched, without their commands, addresses or secrets. */
export function serializeUserServerManifest(entries: Record<string, LocalMcpServerEntry>): string {
  const rows = Object.values(entries).map(({ key, scope, transport, configFingerprint }) => ({
    key,
    scope,
    transport,
    fingerprint: configFingerprint,
  }));
  return JSON.stringify(rows.sort((a, b) => a.key.localeCompare(b.key)));
}

async function loadStatuses(
  { statusService }: LocalMcpPort,
  inspection: UserServerInspection,
): Promise<readonly LocalMcpServerStatus[]> {
  try {
    return (await statusService?.getStatusProjection(inspection)) ?? [];
  } catch (error) {
    sessionLog.warn('[local-mcp-status] failed to load status projection for edit policy:', error);
    return [];
  }
}

/** Every tool that is not known to only read. Null when the list is incomplete, since an unlisted tool would get through. */
function blockedEditPolicyToolNames(
  port: LocalMcpPort,
  serverSlug: string,
  status: LocalMcpServerStatus | undefined,
): string[] | null {
  if (!status?.tools?.length || status.tools.length !== status.toolCount) return null;
  return status.tools
    .filter((tool) => (tool.classification ?? port.classifyLocalMcpTool(tool).classification) !== 'read')
    .map(({ name }) =>
      formatQualifiedToolName({ serverSlug: engineName(serverSlug), toolSlug: engineName(name) }),
    );
}

/** The engine offers "files.write" as "files_write", and blocks only the name that it offers. */
function engineName(name: string): string {
  return name.replace(/[^A-Za-z0-9_-]/g, '_');
}

async function checkLaunchHealth(
  statusService: LocalMcpStatusPort,
  { workspaceId, scope, key }: UserServerIdentity,
): Promise<McpServerConfig | null> {
  const prepared = await statusService.prepareServerForLaunch({
    workspaceId,
    scope,
    key,
    timeoutMs: MCP_LAUNCH_HEALTH_TIMEOUT_MS,
  });
  if (prepared.ok && prepared.launchable) return prepared.config;
  sessionLog.warn(
    prepared.ok
      ? `[mcp-config] Skipping ${key}: launch health check reported ${prepared.status.status}`
      : `[mcp-config] Could not health-check ${key}: ${prepared.message}`,
  );
  return null;
}

async function resolveCredentials(
  { credentialService }: LocalMcpPort,
  { workspaceId, scope, key }: UserServerIdentity,
  config: StoredUserServerConfig,
): Promise<McpServerConfig | null> {
  const resolved = await credentialService.resolveConfig({
    workspaceId,
    scope,
    serverKey: key,
    config,
    requireStoredOAuthCredential: true,
  });
  if (resolved.ok) return resolved.config;
  sessionLog.warn(
    `[mcp-config] Skipping ${key}: ${resolved.message}${resolved.detail ? ` (${resolved.detail})` : ''}`,
  );
  return null;
}

/** The active servers of the global and the workspace's mcp.json that can be launched now. */
export async function loadUserServers(
  port: LocalMcpPort | undefined,
  workspaceId: string,
  workspaceRootPath: string,
): Promise<UserServerSet> {
  const set: UserServerSet = {
    userServers: {},
    userServerEntries: {},
    skippedUserServerEntries: {},
    localMcpDisallowedTools: [],
    localMcpEditPolicySkippedServers: [],
  };
  if (!port) return set;

  const configs = port.loadUserMcpServers(workspaceId, { workspaceRootPath });
  const inspection = port.inspectLocalMcpConfigForWorkspace(workspaceId, {
    workspaceRootPath,
    localMcpServersEnabled: isLocalMcpEnabled(workspaceRootPath),
  });
  const statuses = await loadStatuses(port, inspection);

  for (const entry of inspection.servers) {
    const { key } = entry;
    const stored = configs[key];
    if (entry.effectiveState !== 'active' || !stored) continue;
    const identity = userServerIdentity(workspaceId, entry);

    const status = statuses.find((candidate) => statusBelongsToEntry(candidate, entry, workspaceId));
    const blocked = entry.editToolsDisabled ? blockedEditPolicyToolNames(port, key, status) : [];
    if (!blocked) {
      set.localMcpEditPolicySkippedServers.push(key);
      sessionLog.warn(
        `[mcp-config] Skipping ${key}: edit tools are disabled but no current complete tool list is available.`,
      );
      continue;
    }
    set.localMcpDisallowedTools.push(...blocked);

    // The health check resolves the credentials itself, and records a missing one as the server's status.
    const config = await (port.statusService
      ? checkLaunchHealth(port.statusService, identity)
      : resolveCredentials(port, identity, stored));
    if (config) {
      set.userServers[key] = config;
      set.userServerEntries[key] = entry;
    } else {
      set.skippedUserServerEntries[key] = entry;
    }
  }

  const loaded = Object.keys(set.userServers).length;
  if (loaded > 0) sessionLog.info(`[mcp-config] Loaded ${loaded} user MCP server(s) from mcp.json`);
  return set;
}
