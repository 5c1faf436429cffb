/*
 * Turns a workspace's name or id into the few fields that the local MCP code needs, and finds and
 * reads the config files that belong to it. `findLocalMcpWorkspace` comes first; the other
 * functions take its result and do not look the workspace up again.
 */
import type { LocalMcpInspection, LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import type { LocalMcpScopedPathParams } from '@ostral/core/local-mcp/server-records';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { getLocalMcpConfigPaths, readMcpConfigFile } from '@ostral/shared/local-mcp/config/config-files';
import { inspectLocalMcpConfigForWorkspace } from '@ostral/shared/local-mcp/config/inspect-config';
import { failure } from '@ostral/shared/local-mcp/failure';
import { isLocalMcpEnabled } from '@ostral/shared/workspaces/workspace-config';

export interface LocalMcpWorkspace {
  /** The real id, also when it was asked for by name: credentials are filed under it. */
  id: string;
  rootPath: string;
  /**
   * Read once, at lookup. An object that is kept does not follow a later change of the setting.
   */
  localMcpServersEnabled: boolean;
}

/**
 * One shared failure value, which callers return as it is and whose type they reuse.
 */
export const WORKSPACE_NOT_FOUND = failure('workspace_not_found', 'Workspace not found');

export function findLocalMcpWorkspace(nameOrId: string): LocalMcpWorkspace | undefined {
  const workspace = getWorkspaceByNameOrId(nameOrId);
  if (!workspace) return undefined;
  const { id, rootPath } = workspace;
  return { id, rootPath, localMcpServersEnabled: isLocalMcpEnabled(rootPath) };
}

export function configPathOf(
  { id, rootPath }: LocalMcpWorkspace,
  scope: LocalMcpScope,
): LocalMcpScopedPathParams {
  return getLocalMcpConfigPaths(id, { workspaceRootPath: rootPath })[scope];
}

/** Of both files, those of faulty entries too: a new entry must not silently override, or be overridden by, another. */
export function takenServerKeys(workspace: LocalMcpWorkspace): string[] {
  // A key present in both files is listed twice, and a file that cannot be read adds none.
  return (['global', 'workspace'] as const).flatMap((scope) => {
    const read = readMcpConfigFile(configPathOf(workspace, scope).path);
    return read.ok ? Object.keys(read.config.raw.mcpServers ?? {}) : [];
  });
}

export function inspectWorkspace({
  id,
  rootPath,
  localMcpServersEnabled,
}: LocalMcpWorkspace): LocalMcpInspection {
  return inspectLocalMcpConfigForWorkspace(id, { workspaceRootPath: rootPath, localMcpServersEnabled });
}
