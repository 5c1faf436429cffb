/*
 * Changes one setting of a workspace. The name belongs to the backend, so it is sent there first
 * and the local configuration takes over the name that comes back. Other settings are written
 * straight to the workspace's configuration file. Bad input and backend failures surface as
 * refusals with a category, and a missing local configuration as a plain error.
 */
import type { IpcErrorCategory } from '@ostral/contract/envelope';
import type { WorkspaceSettings } from '@ostral/contract/resources/workspaces';
import type { Workspace } from '@ostral/core/config/stored-config';
import type { WorkspaceConfig } from '@ostral/core/workspaces/workspace-config';
import { ipcLog } from '@ostral/shared/logging/logger';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import { buildUrl, jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { RETRY, Refusal } from '../ipc/refusal';

const ICON_NAME = /^[a-z0-9-]{1,50}$/;

/**
 * A status not listed here is reported as internal.
 */
const RENAME_FAILURES: Partial<Record<number, IpcErrorCategory>> = {
  400: 'input_invalid',
  401: 'auth_expired',
  403: 'permission_denied',
  404: 'resource_not_found',
};

/**
 * Rejects a name of nothing but spaces, yet passes a valid one on untrimmed, as the backend sent
 * it.
 */
const renamedWorkspace = z.object({ name: z.string().refine((name) => name.trim()) });

function requireConfig({ rootPath }: Workspace): WorkspaceConfig {
  const config = loadWorkspaceConfig(rootPath);
  if (!config) throw new Error('Failed to load workspace config');
  return config;
}

/**
 * The merge is one level deep, so an update that touches a nested object must spread the old one
 * itself.
 */
function change(workspace: Workspace, update: (config: WorkspaceConfig) => Partial<WorkspaceConfig>): void {
  const config = requireConfig(workspace);
  saveWorkspaceConfig(workspace.rootPath, { ...config, ...update(config) });
}

async function rename(backendFetch: BackendFetch, workspace: Workspace, name: string): Promise<void> {
  // Fails before the backend is called, because a rename there couldn't be recorded here.
  requireConfig(workspace);
  if (!name) throw new Refusal('input_invalid', 'Workspace name cannot be empty');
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
    // A 503 becomes internal with a retry hint; a 404 becomes resource_not_found without one,
    // since repeating it unchanged wouldn't help.
    throw new Refusal(
      RENAME_FAILURES[status] ?? 'internal',
      `Failed to rename workspace on backend (HTTP ${status})`,
      status >= 500 ? RETRY : undefined,
    );
  }
  // An unreadable body turns into null, which fails the schema like a missing name does.
  const renamed = renamedWorkspace.safeParse(await response.json().catch(() => null)).data;
  if (!renamed) {
    ipcLog.error('workspaces.update name: backend response missing or empty string name');
    throw new Refusal('internal', 'Backend rename succeeded but returned an invalid response', RETRY);
  }
  // Reads the file again: another setting may have changed while the backend answered.
  change(workspace, () => renamed);
}

export async function updateWorkspaceSetting(
  backendFetch: BackendFetch,
  workspace: Workspace,
  key: keyof WorkspaceSettings,
  value: unknown,
): Promise<void> {
  // Null and undefined both mean "clear the setting"; anything else is stored as text.
  const text = value === null || value === undefined ? undefined : String(value);
  // A cleared name arrives as an empty string, which the rename refuses.
  if (key === 'name') return rename(backendFetch, workspace, text?.trim() ?? '');
  if (key === 'localMcpEnabled')
    return change(workspace, ({ localMcpServers }) => ({
      localMcpServers: { ...localMcpServers, enabled: Boolean(value) },
    }));
  // Clearing the icon skips this check.
  if (key === 'icon' && text !== undefined && !ICON_NAME.test(text))
    throw new Refusal('input_invalid', `Invalid icon name: "${text}"`);
  return change(workspace, ({ defaults }) => ({ defaults: { ...defaults, [key]: text } }));
}
