import { isTaskScreen } from '@ostral/contract/routes/window-route';

/** Which area of the application a route shows. `kind` is the kind of its match, or null for no match. */
export function getRouteViewFlags(kind: string | null, tasksHomeEnabled: boolean) {
  const is = (...kinds: string[]) => kind !== null && kinds.includes(kind);
  return {
    isHomeView: tasksHomeEnabled && isTaskScreen(kind),
    isSourcesView: is('sources', 'source'),
    isAutomationsView: is('automations', 'automation'),
    isSkillsView: is('skills', 'skill'),
    isSettingsView: is('settings', 'settings-subpage'),
    isMemoryView: is('memory'),
    isSessionsView: is('sessions', 'session'),
  };
}

export type RouteViewFlags = ReturnType<typeof getRouteViewFlags>;
