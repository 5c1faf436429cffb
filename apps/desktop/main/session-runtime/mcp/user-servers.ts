import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { formatQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { sessionLog } from '@ostral/shared/logging/logger';
import { isLocalMcpEnabled } from '@ostral/shared/workspaces/workspace-config';
import type { LocalMcpPort, LocalMcpStatusPort, UserServerIdentity } from '../ports';
import { createRunningServerLookup, type EngineServers } from './running-servers';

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

/** Every tool that is not known to only read. Null when the list is incomplete, since an unlisted tool would get through. */
function blockedEditPolicyToolNames(
  serverSlug: string,
  status: Pick<LocalMcpServerStatus, 'tools' | 'toolCount'>,
): string[] | null {
  if (!status.tools?.length || status.tools.length !== status.toolCount) return null;
  return status.tools
    .filter((tool) => tool.classification !== 'read')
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
  isRunning: ReturnType<typeof createRunningServerLookup>,
) {
  const prepared = await statusService.prepareServerForLaunch({
    workspaceId,
    scope,
    key,
    timeoutMs: MCP_LAUNCH_HEALTH_TIMEOUT_MS,
    isRunning,
  });
  if (prepared.ok && prepared.launchable) return prepared;
  sessionLog.warn(
    prepared.ok
      ? `[mcp-config] Skipping ${key}: launch health check reported ${prepared.status.status}`
      : `[mcp-config] Could not health-check ${key}: ${prepared.message}`,
  );
  return null;
}

/** The active servers of the global and the workspace's mcp.json that can be launched now. */
export async function loadUserServers(
  port: LocalMcpPort | undefined,
  workspaceId: string,
  workspaceRootPath: string,
  agent?: EngineServers,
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
  const active = inspection.servers.filter(({ key, effective }) => effective && key in configs);
  const isRunning = createRunningServerLookup(agent);
  const checks = await Promise.all(
    active.map((entry) =>
      checkLaunchHealth(port.statusService, userServerIdentity(workspaceId, entry), isRunning),
    ),
  );

  for (const [index, entry] of active.entries()) {
    const { key } = entry;
    const checked = checks[index];
    if (!checked) {
      set.skippedUserServerEntries[key] = entry;
      continue;
    }
    // A check's own list: what a session reports may be partial, or without the tools' annotations.
    const blocked = entry.editToolsDisabled ? blockedEditPolicyToolNames(key, checked.status) : [];
    if (!blocked) {
      set.localMcpEditPolicySkippedServers.push(key);
      sessionLog.warn(
        `[mcp-config] Skipping ${key}: edit tools are disabled but no current complete tool list is available.`,
      );
      continue;
    }
    set.localMcpDisallowedTools.push(...blocked);
    set.userServers[key] = checked.config;
    set.userServerEntries[key] = entry;
  }

  const loaded = Object.keys(set.userServers).length;
  if (loaded > 0) sessionLog.info(`[mcp-config] Loaded ${loaded} user MCP server(s) from mcp.json`);
  return set;
}
