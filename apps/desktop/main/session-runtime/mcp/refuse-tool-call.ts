/*
 * Checks a tool call against the settings and connections as they are at the moment of the call,
 * and returns a sentence for the agent, or undefined to let it through. The checks run from the
 * broadest to the narrowest: the blocked names, the local apps, the feature gate, then the user's
 * own server and its edit tools. The first that objects decides.
 */
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import {
  formatQualifiedToolName,
  parseQualifiedToolName,
  toEngineName,
} from '@ostral/core/tools/qualified-tool-name';
import { getLocalMcpServerFeatureGateEnabled } from '@ostral/shared/config/feature-gates';
import { loadAggregatedBlockedToolNames } from '@ostral/shared/config/permissions';
import { localAppOfTool } from '@ostral/shared/session-tools/session-scoped-tools';
import { isLocalMcpEnabled } from '@ostral/shared/workspaces/workspace-config';
import type { SessionRuntimePorts } from '../ports';
import { loadManagedServers, type ManagedServersDeps } from './managed-servers';
import { userServerIdentity } from './user-servers';

interface WorkingSession {
  workspace: { id: string; rootPath: string };
  givenUserServers?: Record<string, LocalMcpServerEntry>;
}

const STAND_DOWN = 'Do without it, look for no way around that, and tell the user when it matters.';

/**
 * The reason to refuse a call of a tool that a turn would not be given if it began now. The engine goes on offering what
 * the running one began with.
 */
export async function refuseToolCall(
  { workspace, givenUserServers = {} }: WorkingSession,
  toolName: string,
  services: ManagedServersDeps & Pick<SessionRuntimePorts, 'localMcp'>,
): Promise<string | undefined> {
  const { localMcp } = services;
  const { id, rootPath } = workspace;
  if (loadAggregatedBlockedToolNames(rootPath).includes(toolName))
    return `The user has blocked this tool. ${STAND_DOWN}`;
  const localApp = localAppOfTool(toolName);
  // The catalog is consulted only for a local app's tool. After a failed load localApps is empty,
  // so the call is refused then, too.
  if (localApp && !(await loadManagedServers(services, id)).localApps.includes(localApp))
    return `${displayNameForSlug(localApp)} is not connected now. ${STAND_DOWN}`;
  const slug = parseQualifiedToolName(toolName)?.serverSlug;
  if (!slug) return undefined;
  // The slug is in the engine's spelling, so the key is converted before comparing: "api.example"
  // matches the slug "api_example".
  const given = Object.values(givenUserServers).find(({ key }) => toEngineName(key) === slug);
  if (!given || !localMcp)
    return getLocalMcpServerFeatureGateEnabled(slug)
      ? undefined
      : `The user has switched off "${slug}" in the settings. ${STAND_DOWN}`;

  const { key, path } = given;
  const { servers } = localMcp.inspectLocalMcpConfigForWorkspace(id, {
    workspaceRootPath: rootPath,
    localMcpServersEnabled: isLocalMcpEnabled(rootPath),
  });
  // The path must match as well, since the global and the workspace's config may use the same key
  // for different servers.
  const entry = servers.find((row) => row.effective && row.key === key && row.path === path);
  if (!entry) return `The user has removed or switched off the connection "${key}". ${STAND_DOWN}`;
  if (!entry.editToolsDisabled) return undefined;
  // With no earlier working check, or with a tool missing from its list, tool is undefined and the
  // call is refused: only a known "read" passes.
  const known = localMcp.statusService.lastWorking(userServerIdentity(id, given))?.tools;
  const tool = known?.find(({ name }) => formatQualifiedToolName(key, name) === toolName);
  return tool?.classification === 'read'
    ? undefined
    : `The user has disabled the edit tools of "${key}", and this may be one. ${STAND_DOWN}`;
}
