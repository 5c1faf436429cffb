/*
 * Answers requests for the local MCP config of a workspace. The handler parses the params and
 * calls listConfiguredLocalMcp, which inspects the workspace and then adds the status of its
 * servers.
 */
import type { LocalMcpConfigResource } from '@ostral/contract/resources/local-mcp-config';
import type { LocalMcpConfigInspection } from '@ostral/core/local-mcp/inspection';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { LocalMcpWorkspaceParams } from './rpc/params';
import type { LocalMcpStatusService } from './status/status-service';
import { findLocalMcpWorkspace, inspectWorkspace, WORKSPACE_NOT_FOUND } from './workspace';

interface ConfigResourceDeps {
  statusService: Pick<LocalMcpStatusService, 'getStatusProjection'>;
}

export async function listConfiguredLocalMcp(
  workspaceId: string,
  {
    statusService,
    devOAuthCallbackPorts,
  }: ConfigResourceDeps & Pick<LocalMcpConfigInspection, 'devOAuthCallbackPorts'>,
): Promise<LocalMcpConfigInspection> {
  const workspace = findLocalMcpWorkspace(workspaceId);
  // Thrown, not returned, so that inside the handler it passes through `answer` like other errors.
  if (!workspace) throw new Refusal('resource_not_found', WORKSPACE_NOT_FOUND.message);
  const inspection = inspectWorkspace(workspace);
  // The projection is computed from this very inspection, so statuses and entries describe the
  // same reading.
  const statuses = await statusService.getStatusProjection(inspection);
  return { ...inspection, statuses, ...(devOAuthCallbackPorts && { devOAuthCallbackPorts }) };
}

export function createLocalMcpConfigHandler({
  statusService,
}: ConfigResourceDeps): ResourceHandlers<LocalMcpConfigResource> {
  return {
    get: async (params) => {
      // Parsing stays outside the `answer` callback: bad params reject the handler directly,
      // without the inspection message.
      const { workspaceId } = LocalMcpWorkspaceParams.parse(params);
      return answer('Failed to inspect local MCP config', 'retry', () =>
        listConfiguredLocalMcp(workspaceId, { statusService }),
      );
    },
  };
}
