import { fail, ok } from '@ostral/contract/envelope';
import type { WorkspacesResource } from '@ostral/contract/resources/workspaces';
import { getWorkspaceByNameOrId, getWorkspaces } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { answer, RETRY } from '../ipc/answer';
import { broadcastInvalidation } from '../ipc/broadcast';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import { updateWorkspaceSetting } from './update-workspace-setting';
import {
  RefusedTransitionError,
  RetryableTransitionError,
  type WorkspaceTransitionCoordinator,
} from './workspace-transitions';

interface WorkspacesDeps {
  backendFetch: BackendFetch;
  workspaceTransitions: WorkspaceTransitionCoordinator;
  automationService?: { syncWorkspaces(): unknown };
}

const SETTING_KEYS = ['name', 'icon', 'workingDirectory', 'localMcpEnabled'] as const;

const required = z.string().min(1);
const idParams = z.object({ workspaceId: required });
const updateParams = idParams.extend({ key: required, value: z.unknown().optional() });
const createParams = z.object({ name: required });

const notFound = () => fail('resource_not_found', 'Workspace not found');

export function createWorkspacesResource({
  backendFetch,
  workspaceTransitions,
  automationService,
}: WorkspacesDeps): ResourceHandlers<WorkspacesResource> {
  return {
    list: () => answer('Failed to load workspaces', getWorkspaces, RETRY),

    async get(params) {
      const workspace = getWorkspaceByNameOrId(idParams.parse(params).workspaceId);
      if (!workspace) return notFound();
      const config = loadWorkspaceConfig(workspace.rootPath);
      return ok({
        name: config?.name,
        icon: config?.defaults?.icon,
        workingDirectory: config?.defaults?.workingDirectory,
        localMcpEnabled: config?.localMcpServers?.enabled ?? true,
      });
    },

    async update(params) {
      const { workspaceId, key: requestedKey, value } = updateParams.parse(params);
      const key = SETTING_KEYS.find((settable) => settable === requestedKey);
      if (!key)
        return fail(
          'input_invalid',
          `Invalid workspace setting key: ${requestedKey}. Valid keys: ${SETTING_KEYS.join(', ')}`,
        );
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return notFound();
      const outcome = await updateWorkspaceSetting(backendFetch, workspace, key, value);
      if (!outcome.ok) return outcome;
      ipcLog.info(`workspaces.update: ${key} = ${JSON.stringify(value)}`);
      broadcastInvalidation('workspaces');
      if (key === 'localMcpEnabled') broadcastInvalidation('localMcpConfig');
      await automationService?.syncWorkspaces();
      return outcome;
    },

    async create(params) {
      const { name } = createParams.parse(params);
      try {
        const created = await workspaceTransitions.createWorkspace(name);
        await automationService?.syncWorkspaces();
        ipcLog.info(
          `workspaces.create: Created workspace "${created.workspace.name}" (${created.workspace.id})`,
        );
        return ok(created);
      } catch (error) {
        ipcLog.error('workspaces.create:', error);
        return fail('internal', failureMessage(error, 'Failed to create workspace'), RETRY);
      }
    },

    async delete(params) {
      const { workspaceId } = idParams.parse(params);
      try {
        const deleted = await workspaceTransitions.deleteWorkspace(workspaceId);
        await automationService?.syncWorkspaces();
        ipcLog.info(`workspaces.delete: Deleted workspace ${workspaceId}`);
        return ok(deleted);
      } catch (error) {
        if (error instanceof RefusedTransitionError) return fail(error.category, error.message);
        if (error instanceof RetryableTransitionError) return fail('internal', error.message, RETRY);
        return fail('internal', failureMessage(error, 'Failed to delete workspace'));
      }
    },
  };
}
