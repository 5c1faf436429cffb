import type { SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import { matchWindowRoute } from '@ostral/contract/routes/window-route';
import { isHomeFamilyRoute, resolveHomeRoute } from '../routes/home-route';
import { navigate, useLocation } from '../routes/navigation';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../storage/stored-value';
import { type Unsubscribe, watch } from '../stores/subscriptions';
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

/**
 * Remembers, for each workspace, the tasks screen that was shown last. By the route alone: while a window switches
 * workspaces, the old screen is still drawn, and drawn anew.
 */
export function followHomeRoute(): Unsubscribe {
  return watch(
    useLocation,
    ({ route }) => route,
    (route) => {
      if (isHomeFamilyRoute(route))
        writeStoredValue(storageKeys.lastHomeRoute, route, getWorkspaceId() ?? undefined);
    },
  );
}

/** Where the sidebar's entries lead. */
export const sidebarNavigation = {
  /** The last tasks screen, or Home from a project or the like, where the last screen is the one in view. */
  openHome() {
    const { route } = useLocation.getState();
    const isBelowHome = isHomeFamilyRoute(route) && matchWindowRoute(route)?.kind !== 'home';
    const lastRoute = isBelowHome
      ? null
      : readStoredValue<unknown>(storageKeys.lastHomeRoute, null, getWorkspaceId() ?? undefined);
    openPanel('home', resolveHomeRoute(lastRoute));
  },
  openSources: () => openPanel('sources'),
  openAutomations: () => openPanel('automations'),
  openSkills: () => openPanel('skills'),
  openMemory: () => navigate({ kind: 'memory' }),
  openSettings: (subpage: SettingsSubpage = 'app') => openPanel('settings', `/settings/${subpage}`),
};
