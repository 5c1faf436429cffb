import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { formatQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import { sessionLog } from '@ostral/shared/logging/logger';
import { SilentServers } from '@ostral/shared/mcp/silent-servers';
import { isLocalMcpEnabled } from '@ostral/shared/workspaces/workspace-config';
import type { LaunchedServerStatus, LocalMcpPort, LocalMcpStatusPort, UserServerIdentity } from '../ports';
import { createRunningServerLookup, type EngineServers } from './running-servers';

/** More than a server takes that fails at once. */
const LONG_WAIT_MS = 9000;

export interface UserServerSet {
  /** Ready to launch: their credentials are filled in. */
  userServers: McpServerMap;
  userServerEntries: Record<string, LocalMcpServerEntry>;
  /** Left out of this turn for failing the health check or the credential check. */
  skippedUserServerEntries: Record<string, LocalMcpServerEntry>;
  /** Those of them that work, but only in one chat at a time, and now in another. */
  userServersInUse: string[];
  /** Qualified names: tools that the model provider refuses, and those that may edit where edit tools are disabled. */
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
function findEditTools({ tools, toolCount }: LaunchedServerStatus): string[] | null {
  if (!tools?.length || tools.length !== toolCount) return null;
  return tools.filter(({ classification }) => classification !== 'read').map(({ name }) => name);
}

type LaunchCheck = Awaited<ReturnType<LocalMcpStatusPort['prepareServerForLaunch']>>;

/** It hangs, or its sign-in does. */
const silentServers = new SilentServers<LaunchCheck>(
  (checked, waitedMs) => !(checked.ok && checked.launchable) && waitedMs > LONG_WAIT_MS,
);

/** Another chat may hold what it needs, with the same configuration or with an earlier one. */
const mayBeHeld = (checked: LaunchCheck | undefined) =>
  checked?.ok && !checked.launchable && (checked.isInUse || checked.status.status === 'start_failed');

async function checkLaunchHealth(
  statusService: LocalMcpStatusPort,
  server: UserServerIdentity,
  { freeServer }: UserServerOptions,
  isRunning: ReturnType<typeof createRunningServerLookup>,
): Promise<LaunchCheck | undefined> {
  const { workspaceId, scope, key, configFingerprint } = server;
  const id = [workspaceId, scope, key, configFingerprint].join('\0');
  const check = (lastHeardAt = statusService.lastWorking(server)?.checkedAt) =>
    silentServers.waitFor(
      id,
      () => statusService.prepareServerForLaunch({ workspaceId, scope, key, isRunning }),
      lastHeardAt,
    );

  let prepared = await check();
  if (mayBeHeld(prepared) && (await freeServer?.(server))) prepared = await check(Infinity);
  if (prepared?.ok && prepared.launchable) return prepared;
  let reason = prepared?.ok ? `launch health check reported ${prepared.status.status}` : prepared?.message;
  if (prepared?.ok && prepared.isInUse) reason = 'another chat is using it';
  sessionLog.warn(`[mcp-config] Skipping ${key}: ${reason ?? 'it is still silent'}`);
  return prepared;
}

export interface UserServerOptions {
  /** The one that gets the servers. What its engine runs already is not checked again. */
  agent?: EngineServers;
  /** Ends a server in the chats that are idle, since it may be able to run only once. False when none runs it. */
  freeServer?(server: Pick<UserServerIdentity, 'path' | 'key'>): Promise<boolean>;
}

/** The active servers of the global and the workspace's mcp.json that can be launched now. */
export async function loadUserServers(
  port: LocalMcpPort | undefined,
  workspaceId: string,
  workspaceRootPath: string,
  options: UserServerOptions = {},
): Promise<UserServerSet> {
  const set: UserServerSet = {
    userServers: {},
    userServerEntries: {},
    skippedUserServerEntries: {},
    userServersInUse: [],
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
  const isRunning = createRunningServerLookup(options.agent);
  const checks = await Promise.all(
    active.map((entry) =>
      checkLaunchHealth(port.statusService, userServerIdentity(workspaceId, entry), options, isRunning),
    ),
  );

  for (const [index, entry] of active.entries()) {
    const { key } = entry;
    const checked = checks[index];
    if (!checked?.ok || !checked.launchable) {
      set.skippedUserServerEntries[key] = entry;
      if (checked?.ok && checked.isInUse) set.userServersInUse.push(key);
      continue;
    }
    // A check's own list: what a session reports may be partial, or without the tools' annotations.
    const editTools = entry.editToolsDisabled ? findEditTools(checked.status) : [];
    if (!editTools) {
      set.localMcpEditPolicySkippedServers.push(key);
      sessionLog.warn(
        `[mcp-config] Skipping ${key}: edit tools are disabled but no current complete tool list is available.`,
      );
      continue;
    }
    const blocked = [...editTools, ...(checked.status.refusedTools ?? [])];
    set.localMcpDisallowedTools.push(...blocked.map((name) => formatQualifiedToolName(key, name)));
    set.userServers[key] = checked.config;
    set.userServerEntries[key] = entry;
  }

  const loaded = Object.keys(set.userServers).length;
  if (loaded > 0) sessionLog.info(`[mcp-config] Loaded ${loaded} user MCP server(s) from mcp.json`);
  return set;
}
