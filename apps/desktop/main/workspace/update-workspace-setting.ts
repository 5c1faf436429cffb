import { fail, type IpcErrorCategory, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { WorkspaceSettings } from '@ostral/contract/resources/workspaces';
import type { Workspace } from '@ostral/core/config/stored-config';
import type { WorkspaceConfig } from '@ostral/core/workspaces/workspace-config';
import { ipcLog } from '@ostral/shared/logging/logger';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import { buildUrl, jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';

const ICON_NAME = /^[a-z0-9-]{1,50}$/;

const RENAME_FAILURES: Partial<Record<number, IpcErrorCategory>> = {
  400: 'input_invalid',
  401: 'auth_expired',
  403: 'permission_denied',
  404: 'resource_not_found',
};

const renamedWorkspace = z.object({ name: z.string().refine((name) => name.trim()) });

const unreadableConfig = () => fail('internal', 'Failed to load workspace config');

function change(
  { rootPath }: Workspace,
  update: (config: WorkspaceConfig) => Partial<WorkspaceConfig>,
): IpcResponse<null> {
  const config = loadWorkspaceConfig(rootPath);
  if (!config) return unreadableConfig();
  saveWorkspaceConfig(rootPath, { ...config, ...update(config) });
  return ok(null);
}

async function rename(
  backendFetch: BackendFetch,
  workspace: Workspace,
  name: string,
): Promise<IpcResponse<null>> {
  if (!loadWorkspaceConfig(workspace.rootPath)) return unreadableConfig();
  if (!name) return fail('input_invalid', 'Workspace name cannot be empty');
  const response = await backendFetch(
    buildUrl('/api/v1/workspaces/{id}', { id: workspace.id }),
    jsonRequest('PATCH', { name }),
  );
  if (!response.ok) {
    const { status } = response;
    const body = await response.text().catch(() => '');
    ipcLog.error(
      `workspaces.update name: backend rename failed (status=${status}) body=${body.slice(0, 200)}`,
    );
    return fail(
      RENAME_FAILURES[status] ?? 'internal',
      `Failed to rename workspace on backend (HTTP ${status})`,
      { kind: status >= 500 ? 'retry' : 'terminal' },
    );
  }
  const renamed = renamedWorkspace.safeParse(await response.json().catch(() => null)).data;
  if (!renamed) {
    ipcLog.error('workspaces.update name: backend response missing or empty string name');
    return fail('internal', 'Backend rename succeeded but returned an invalid response', { kind: 'retry' });
  }
  // Reads the file again: another setting may have changed while the backend answered.
  return change(workspace, () => renamed);
}

export async function updateWorkspaceSetting(
  backendFetch: BackendFetch,
  workspace: Workspace,
  key: keyof WorkspaceSettings,
  value: unknown,
): Promise<IpcResponse<null>> {
  const text = value === null || value === undefined ? undefined : String(value);
  if (key === 'name') return rename(backendFetch, workspace, text?.trim() ?? '');
  if (key === 'localMcpEnabled')
    return change(workspace, ({ localMcpServers }) => ({
      localMcpServers: { ...localMcpServers, enabled: Boolean(value) },
    }));
  if (key === 'icon' && text !== undefined && !ICON_NAME.test(text))
    return fail('input_invalid', `Invalid icon name: "${text}"`);
  return change(workspace, ({ defaults }) => ({ defaults: { ...defaults, [key]: text } }));
}
