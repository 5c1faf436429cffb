/*
 * Creates the services that the other groups build on, and returns them together with the launch
 * fields so that later groups take everything from one object. The order follows the dependencies:
 * createBackendFetch needs the auth provider, and the sync services need that fetch. Two emitters
 * carry news within the main process, `authChanges` for the sign-in and `invalidations` for
 * outdated resources, while broadcast carries it to the windows.
 */
import { EventEmitter } from 'node:events';
import type { AuthStatus } from '@ostral/core/account/auth-status';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { installSystemWakeTracking } from '@ostral/shared/scheduler/background-readiness';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { clearAuthenticatedUser } from '../../analytics/analytics';
import { broadcastAnnouncement } from '../../announcements/announcement-channels';
import { AnnouncementPoller } from '../../announcements/announcement-poller';
import { AuthProvider } from '../../auth/auth-provider';
import { createBackendFetch } from '../../backend/backend-fetch';
import { BackendOffer } from '../../backend/backend-offer';
import { broadcast, broadcastInvalidation } from '../../ipc/broadcast';
import { StartupReadiness } from '../../ipc/startup-readiness';
import { prepareGitBash } from '../../platform/git-bash';
import { PowerManager } from '../../power/power-manager';
import { TeamMemorySync } from '../../sync/team-memory-sync';
import { WritingStyleSync } from '../../sync/writing-style-sync';
import { WindowManager } from '../../window/window-manager';
import { createZoom } from '../../window/zoom';
import type { Launch } from '../launch';

export type CoreServices = ReturnType<typeof createCoreServices>;

/** What every other service builds on: the windows, the sign-in and the clients of the backend. */
export function createCoreServices(launch: Launch) {
  const { host, backend, lifecycle, testControl } = launch;
  prepareGitBash(host.app);
  installSystemWakeTracking(host.powerMonitor);
  const zoom = createZoom(host.windows);
  const invalidations = new EventEmitter<{ sent: [resource: string] }>();
  const authChanges = new EventEmitter<{ changed: [status: AuthStatus] }>();
  const authProvider = new AuthProvider({
    credentialManager: getCredentialManager(),
    backendUrl: backend.backendUrl,
    // emit is synchronous, so listeners in this process, such as the heartbeat's, run before the
    // windows are told, with the telemetry context already set. A listener that throws would keep
    // the broadcast from going out.
    broadcastAuthChanged(status) {
      setMainTelemetryContext({ userEmail: status.authenticated ? status.userEmail : null });
      authChanges.emit('changed', status);
      broadcast('AUTH_CHANGED', status);
    },
    broadcastInvalidation,
    onSessionRejected: clearAuthenticatedUser,
    // Asks the test control at each call; a result other than null counts as an injected failure.
    consumeInjectedRefreshFailure: () => testControl.consumeScenario('refresh_fails_terminally') !== null,
  });
  const backendFetch = createBackendFetch(authProvider, backend.backendUrl);
  // The ids come from a function, so the list is read when the sync asks for it and is not fixed
  // at construction.
  const writingStyleSync = new WritingStyleSync(backendFetch, () => getWorkspaces().map(({ id }) => id));
  const powerManager = new PowerManager(host.power);
  const windowManager = new WindowManager(host, zoom);
  const backendOffer = new BackendOffer(backend.backendUrl, () => {
    broadcastInvalidation('config');
    broadcastInvalidation('llmConnections');
    broadcastInvalidation('skills');
  });
  // Not awaited, because this function is synchronous and the later groups are built without
  // waiting for the answer. The listener below asks again when a window gains the focus, not when
  // it loses it.
  void backendOffer.start();
  windowManager.on('focusChanged', (_windowId, focused) => {
    if (focused) void backendOffer.refreshOnReturn();
  });
  lifecycle.add({ name: 'writing-style sync', stop: () => writingStyleSync.stop() });
  lifecycle.add({ name: 'keep-awake', stop: () => powerManager.cleanup() });
  return {
    ...launch,
    invalidations,
    // The call inside reaches the imported function and not this method, because a shorthand
    // method adds no name to its own scope, so there is no recursion. AuthProvider and
    // BackendOffer hold the imported function directly, and what they send does not emit 'sent'.
    broadcastInvalidation(resource: string) {
      broadcastInvalidation(resource);
      invalidations.emit('sent', resource);
    },
    startupReadiness: new StartupReadiness(['sessionRuntime']),
    zoom,
    windowManager,
    powerManager,
    authProvider,
    authChanges,
    backendFetch,
    backendOffer,
    teamMemorySync: new TeamMemorySync(backendFetch, () => broadcast('TEAM_MEMORIES_CHANGED')),
    writingStyleSync,
    announcementPoller: new AnnouncementPoller({ backendFetch, onCurrentChanged: broadcastAnnouncement }),
  };
}
