/*
 * Saves one workspace setting and then invalidates the workspaces resource. An error from either
 * step is caught and reported here, so callers may drop the promise, but they cannot learn from it
 * whether the save worked.
 */
import type { WorkspaceSettings } from '@ostral/contract/resources/workspaces';
import { resource } from '../../bridge-client/requests';
import { invalidateResource } from '../../stores/data/data-store';
import { reportActionFailure } from '../../telemetry/report-action-failure';

/**
 * The keys of this object are also the settings that saveWorkspaceSetting accepts, so a further
 * setting needs its title here first.
 */
const FAILURE_TITLES = {
  workingDirectory: "Couldn't save default folder",
  icon: "Couldn't save workspace icon",
  localMcpEnabled: "Couldn't update Local MCP",
};

/** No value removes the setting. A failure is shown to the user. */
export async function saveWorkspaceSetting<Key extends keyof typeof FAILURE_TITLES>(
  workspaceId: string,
  key: Key,
  value?: WorkspaceSettings[Key],
): Promise<void> {
  try {
    await resource('workspaces', 'update', { workspaceId, key, value });
    await invalidateResource('workspaces');
  } catch (error) {
    reportActionFailure(`Failed to save ${key}`, 'workspace_setting_save_failed', error, FAILURE_TITLES[key]);
  }
}
