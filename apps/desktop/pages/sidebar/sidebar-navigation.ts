import type { SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import { resolveHomeRoute } from '../routes/home-route';
import { navigate } from '../routes/navigation';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue } from '../storage/stored-value';
import { getWorkspaceId } from '../stores/workspace/workspace-state';
import { trackUiAnalyticsEvent } from '../telemetry/analytics';

function openPanel(panel: string, route = `/${panel}`): void {
  navigate(route);
  const workspaceId = getWorkspaceId();
  if (workspaceId)
    trackUiAnalyticsEvent({
      type: 'desktop_workbench_opened',
      properties: { workspace_id: workspaceId, panel },
    });
}

/** Where the sidebar's entries lead. */
export const sidebarNavigation = {
  openHome() {
    const lastRoute = readStoredValue<unknown>(
      storageKeys.lastHomeRoute,
      null,
      getWorkspaceId() ?? undefined,
    );
    openPanel('home', resolveHomeRoute(lastRoute));
  },
  openSources: () => openPanel('sources'),
  openAutomations: () => openPanel('automations'),
  openSkills: () => openPanel('skills'),
  openMemory: () => navigate({ kind: 'memory' }),
  openSettings: (subpage: SettingsSubpage = 'app') => openPanel('settings', `/settings/${subpage}`),
};
