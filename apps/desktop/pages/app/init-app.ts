/*
 * Wires a window together: it attaches the listeners of the stores, menus and window events, then
 * sets the startup sequence going. Each listener's unsubscribe function goes into one combined
 * function, which the caller gets back to detach them together. The watches at the end carry store
 * state to places that do not read it themselves: action cards to the draft store, the workspace
 * to theme and telemetry, the user's email to telemetry.
 */
import { cardDrafts } from '../action-cards/draft-store';
import { setRendererTelemetryContext } from '../bridge-client/telemetry-context';
import { followHeartbeatState } from '../heartbeat/heartbeat-state';
import { followHomeRoute } from '../sidebar/sidebar-navigation';
import { initAuth } from '../stores/app/account-actions';
import { initAnnouncements } from '../stores/app/announcement-store';
import { useAppStore } from '../stores/app/app-store';
import { enforceRouteGuard, initRouteGuard } from '../stores/app/route-guard';
import { runStartupWithRetry } from '../stores/app/startup';
import { initUpdateChecker } from '../stores/app/update-actions';
import { initAppAssets } from '../stores/data/app-assets';
import { useDataStore } from '../stores/data/data-state';
import { dataStore } from '../stores/data/data-store';
import { sessionStore } from '../stores/session/session-store';
import { type Unsubscribe, unsubscribeAll, watch } from '../stores/subscriptions';
import { useWorkspaceStore } from '../stores/workspace/workspace-state';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { ensureDefaultProjects } from '../tasks/actions/ensure-default-project';
import { useThemeStore } from '../theme/theme-store';
import { keepSelectAllInPane } from '../ui/select-all';
import { dropStrayPresses } from '../ui/stray-press';
import { initBadge } from './listeners/dock-badge';
import { initNavigationListener } from './listeners/navigation-listener';
import { initNotificationSound } from './listeners/notification-sound';
import {
  initAutomationNotices,
  initIntroTrigger,
  initMenuListeners,
  initNarrowWindow,
  initWindowFocus,
} from './listeners/window-listeners';

/**
 * A null id is passed on as it is, so that the theme and telemetry also learn when no workspace is
 * active.
 */
function followWorkspace(workspaceId: string | null): void {
  useThemeStore.getState().setActiveWorkspaceId(workspaceId);
  setRendererTelemetryContext({ workspaceId });
}

/** Starts every store's listeners, then the shell. A feature that listens for the life of the window adds itself here. */
export function initApp(): Unsubscribe {
  // The arguments run from top to bottom, which sets the order in which the listeners attach. The
  // route guard starts before the navigation listener, since that one expects a guard to have had
  // its turn and drops a location that has been replaced meanwhile.
  const stop = unsubscribeAll(
    initAuth(),
    initMenuListeners(),
    initNarrowWindow(),
    initWindowFocus(),
    dropStrayPresses(),
    keepSelectAllInPane(),
    initUpdateChecker(),
    initBadge(),
    initNotificationSound(),
    sessionStore.initEventBridge(),
    workspaceStore.initWorkspaceListeners(enforceRouteGuard),
    dataStore.init(),
    ensureDefaultProjects(),
    initAppAssets(),
    useThemeStore.getState().init(),
    initRouteGuard(),
    initNavigationListener(),
    followHomeRoute(),
    initAnnouncements(),
    initAutomationNotices(),
    initIntroTrigger(),
    followHeartbeatState(),
    watch(useDataStore, (state) => state.actionCards, cardDrafts.reconcile),
    watch(useWorkspaceStore, (state) => state.workspaceId, followWorkspace),
    watch(
      useAppStore,
      (state) => state.auth.userEmail ?? null,
      (userEmail) => setRendererTelemetryContext({ userEmail }),
    ),
  );
  // Comes after the listeners, so that they see what startup changes. It is not awaited, and stop
  // only detaches listeners: calling it does not cancel a startup under way.
  void runStartupWithRetry();
  return stop;
}
