/*
 * Serves listing, reading, changing, creating and deleting workspaces to the windows. Settings are
 * read from the configuration in the workspace folder and changed through updateWorkspaceSetting,
 * while creation and deletion are handed to the transition coordinator. Handlers parse their
 * parameters before entering answer(), so malformed ones reject the call itself. After an update,
 * a creation or a deletion the automation service, where there is one, is told to sync.
 */
import { existsSync } from 'node:fs';
import type { WorkspacesResource } from '@ostral/contract/resources/workspaces';
import type { Workspace } from '@ostral/core/config/stored-config';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { ipcLog } from '@ostral/shared/logging/logger';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { answer } from '../ipc/answer';
import { broadcastInvalidation } from '../ipc/broadcast';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';
import { requireWorkspace } from '../ipc/require-workspace';
import { followMovedFolder } from '../tasks/task-choices';
import { updateWorkspaceSetting } from './update-workspace-setting';
import type { WorkspaceTransitionCoordinator } from './workspace-transitions';

interface WorkspacesDeps {
  backendFetch: BackendFetch;
  workspaceTransitions: WorkspaceTransitionCoordinator;
  /**
   * Optional: without it the syncs and keepFolder are skipped and the handlers otherwise work the
   * same.
   */
  automationService?: { syncWorkspaces(): unknown; keepFolder(workspaceId: string, folder: string): void };
}

const SETTING_KEYS = ['name', 'icon', 'workingDirectory', 'localMcpEnabled'] as const;

const required = z.string().min(1);
const idParams = z.object({ workspaceId: required });
/**
 * The value is not checked here, since what is valid depends on the key; it is passed on as it
 * came.
 */
const updateParams = idParams.extend({ key: required, value: z.unknown().optional() });
const createParams = z.object({ name: required });

/**
 * Gone means absent although within reach. A folder that is out of reach counts as still there, so
 * work is not moved away from it.
 */
async function isGone(folder: string): Promise<boolean> {
  await findFolder(folder);
  return !isOutOfReach(folder) && !existsSync(folder);
}

/**
 * A default is for what comes later: an automation stays in the folder in which it has worked, and a task in that of the chat
 * in which it was noted. Where that folder is gone, the user has moved it, and both move on with it.
 */
async function keepWorkInPlace(
  { automationService }: WorkspacesDeps,
  { id, rootPath }: Workspace,
  nextDefault: unknown,
): Promise<void> {
  const folder = loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory;
  // Undefined, null and an empty string all mean "no default", so going from one to another
  // changes nothing.
  if ((folder || null) === (nextDefault || null)) return;
  // With '~/a' still present and '~/b' as the next default, automations are told to keep '~/a';
  // with no earlier default they are told 'none'. If '~/a' is gone, work follows to '~/b', and if
  // the default is cleared instead, neither happens.
  if (!folder || !(await isGone(expandPath(folder)))) automationService?.keepFolder(id, folder || 'none');
  else if (nextDefault) followMovedFolder(expandPath(folder), expandPath(String(nextDefault)));
}

export function createWorkspacesResource(deps: WorkspacesDeps): ResourceHandlers<WorkspacesResource> {
  const { backendFetch, workspaceTransitions, automationService } = deps;
  return {
    list: () => answer('Failed to load workspaces', 'retry', getWorkspaces),

    async get(params) {
      const { workspaceId } = idParams.parse(params);
      return answer('Failed to load workspace', 'final', () => {
        const config = loadWorkspaceConfig(requireWorkspace(workspaceId).rootPath);
        return {
          name: config?.name,
          icon: config?.defaults?.icon,
          workingDirectory: config?.defaults?.workingDirectory,
          localMcpEnabled: config?.localMcpServers?.enabled ?? true,
        };
      });
    },

    async update(params) {
      const { workspaceId, key: requestedKey, value } = updateParams.parse(params);
      return answer('Failed to update workspace', 'final', async () => {
        // Looking the key up in the list, instead of merely testing it, also narrows the string to
        // the union of settable keys.
        const key = SETTING_KEYS.find((settable) => settable === requestedKey);
        if (!key)
          throw new Refusal(
            'input_invalid',
            `Invalid workspace setting key: ${requestedKey}. Valid keys: ${SETTING_KEYS.join(', ')}`,
          );
        const workspace = requireWorkspace(workspaceId);
        // Must run before the update, because it reads the old default from the configuration that
        // the update is about to change.
        if (key === 'workingDirectory') await keepWorkInPlace(deps, workspace, value);
        await updateWorkspaceSetting(backendFetch, workspace, key, value);
        ipcLog.info(`workspaces.update: ${key} = ${JSON.stringify(value)}`);
        broadcastInvalidation('workspaces');
        // This setting is also shown under a second resource, which needs its own invalidation.
        if (key === 'localMcpEnabled') broadcastInvalidation('localMcpConfig');
        await automationService?.syncWorkspaces();
        return null;
      });
    },

    async create(params) {
      const { name } = createParams.parse(params);
      return answer('Failed to create workspace', 'retry', async () => {
        const created = await workspaceTransitions.createWorkspace(name);
        await automationService?.syncWorkspaces();
        ipcLog.info(
          `workspaces.create: Created workspace "${created.workspace.name}" (${created.workspace.id})`,
        );
        return created;
      });
    },

    async delete(params) {
      const { workspaceId } = idParams.parse(params);
      return answer('Failed to delete workspace', 'final', async () => {
        // The sync runs after a failure too, since a deletion can fail when part of it is already
        // done. The finally passes the original result or error on, provided the sync itself does
        // not reject.
        const deleted = await workspaceTransitions
          .deleteWorkspace(workspaceId)
          .finally(() => automationService?.syncWorkspaces());
        ipcLog.info(`workspaces.delete: Deleted workspace ${workspaceId}`);
        return deleted;
      });
    },
  };
}
