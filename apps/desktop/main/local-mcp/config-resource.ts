import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { LocalMcpConfigResource } from '@ostral/contract/resources/local-mcp-config';
import type { LocalMcpConfigInspection } from '@ostral/core/local-mcp/inspection';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import type { LocalMcpStatusService } from './status/status-service';
import { findLocalMcpWorkspace, inspectWorkspace, WORKSPACE_NOT_FOUND } from './workspace';

const listParams = z.object({ workspaceId: z.string().min(1) });

interface ConfigResourceDeps {
  statusService: Pick<LocalMcpStatusService, 'getStatusProjection'>;
}

export async function listConfiguredLocalMcpIpcResponse(
  params: unknown,
  {
    statusService,
    devOAuthCallbackPorts,
  }: ConfigResourceDeps & Pick<LocalMcpConfigInspection, 'devOAuthCallbackPorts'>,
): Promise<IpcResponse<LocalMcpConfigInspection>> {
  const workspace = findLocalMcpWorkspace(listParams.parse(params).workspaceId);
  if (!workspace) return fail('resource_not_found', WORKSPACE_NOT_FOUND.message);
  const inspection = inspectWorkspace(workspace);
  const statuses = await statusService.getStatusProjection(inspection);
  return ok({ ...inspection, statuses, ...(devOAuthCallbackPorts && { devOAuthCallbackPorts }) });
}

export function createLocalMcpConfigHandler({
  statusService,
}: ConfigResourceDeps): ResourceHandlers<LocalMcpConfigResource> {
  return {
    get: (params) =>
      listConfiguredLocalMcpIpcResponse(params, { statusService }).catch((error: unknown) =>
        fail('internal', failureMessage(error, 'Failed to inspect local MCP config'), {
          kind: 'retry',
        }),
      ),
  };
}
