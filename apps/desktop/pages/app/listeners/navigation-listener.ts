/*
 * Follows the window's location and passes each settled change on: the route to the main process,
 * the session to storage and the session store, and both session and page view to telemetry.
 * Changes during boot are ignored.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { setRendererTelemetryContext } from '../../bridge-client/telemetry-context';
import { routedSessionId, useLocation } from '../../routes/navigation';
import { routeToPageView } from '../../routes/page-view';
import { storageKeys } from '../../storage/storage-keys';
import { writeStoredValue } from '../../storage/stored-value';
import { useAppStore } from '../../stores/app/app-store';
import { sessionStore } from '../../stores/session/session-store';
import type { Unsubscribe } from '../../stores/subscriptions';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';

/** Reports every route that the window shows, and loads the session that it names. */
export function initNavigationListener(): Unsubscribe {
  return useLocation.subscribe((location, previous) => {
    // A guard that ran first may have moved the window on already.
    if (useAppStore.getState().shellPhase === 'booting' || location !== useLocation.getState()) return;
    ipcClient
      .setWindowRoute(location.route)
      .catch((error: unknown) => console.warn('[App] Failed to persist window route:', error));

    const sessionId = routedSessionId(location);
    const workspaceId = getWorkspaceId();
    // The last session is stored per workspace, so without a workspace nothing is stored or
    // loaded.
    if (sessionId && workspaceId) {
      writeStoredValue(storageKeys.lastSelectedSessionId, sessionId, workspaceId);
      sessionStore.onNavigateToSession(sessionId);
    }
    // Outside the condition above, so that a route without a session replaces the id of the one
    // before.
    setRendererTelemetryContext({ sessionId });
    // A change that keeps the path is still persisted above, but does not count as another page
    // view.
    if (location.match && location.pathname !== previous.pathname)
      trackUiAnalyticsEvent({ type: 'desktop_page_view', properties: routeToPageView(location.match) });
  });
}
