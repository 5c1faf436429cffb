/*
 * Builds what surrounds the windows and hooks it up to the session manager, the window manager and
 * the auth provider of the earlier groups. The context controller comes first because the
 * notifications and the workspace transitions take it, and the update service precedes the idle
 * installer and the menu for the same reason. After that, control arrives by callback: session
 * notices become notifications, window events save contexts or inform the installer, and a lost
 * sign-in resets the windows.
 */
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { clearAuthenticatedUser } from '../../analytics/analytics';
import { IdleInstaller } from '../../auto-update/idle-installer';
import { UpdateService } from '../../auto-update/update-service';
import { IntroOverlay } from '../../intro/intro-overlay';
import { createApplicationMenu } from '../../menu/application-menu';
import { AppBadge } from '../../notifications/app-badge';
import { NotificationService } from '../../notifications/notification-service';
import { PRIVACY_PANES, probeFullDiskAccess } from '../../platform/privacy-permissions';
import { setWorkingFolderSource } from '../../platform/validate-file-path';
import { findAppIcon } from '../../runtime/app-icon';
import { WorkspaceContextController } from '../../workspace/workspace-context-controller';
import { WorkspaceTransitionCoordinator } from '../../workspace/workspace-transitions';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

export type DesktopServices = ReturnType<typeof createDesktopServices>;

/**
 * Without a dock the badge comes back bare, with neither icon nor instance number. With one, the
 * icon is set before the instance badge, and an icon that is not found skips that step alone.
 */
function createAppBadge({ host }: CoreServices): AppBadge {
  const badge = new AppBadge(host);
  if (!host.dock) return badge;
  const icon = findAppIcon(host.app, 'png');
  if (icon) badge.initBadgeIcon(icon);
  // '2' parses to 2 and gets a badge; '0' gives 0 and text without leading digits gives NaN, and
  // neither passes the check for `> 0`.
  const instance = Number.parseInt(process.env.OSTRAL_INSTANCE_NUMBER ?? '', 10);
  if (instance > 0) badge.initInstanceBadge(instance);
  return badge;
}

/**
 * Collects the workspace roots, their default folders and the folders of the sessions, and drops
 * the missing ones. A workspace at /a without a default, plus a session in /a, gives ['/a',
 * undefined, '/a'] and then ['/a', '/a'], so duplicates stay.
 */
function listWorkingFolders({ sessionManager }: SessionGroup): string[] {
  return [
    ...getWorkspaces().flatMap(({ rootPath }) => [
      rootPath,
      loadWorkspaceConfig(rootPath)?.defaults?.workingDirectory,
    ]),
    ...sessionManager.getSessions().map(({ workingDirectory }) => workingDirectory),
  ].filter((folder) => typeof folder === 'string');
}

/** What the windows show, and the menu, notifications and updates around them. */
export function createDesktopServices(services: CoreServices & SessionGroup) {
  const { host, lifecycle, windowManager, authProvider, backendFetch, sessionManager } = services;
  const workspaceContextController = new WorkspaceContextController(windowManager, {
    watchWorkspace: ({ rootPath, id }) => sessionManager.setupConfigWatcher(rootPath, id),
    setActiveViewingSession: (sessionId, workspaceId) =>
      sessionManager.setActiveViewingSession(sessionId, workspaceId),
  });
  const updateService = new UpdateService(host);
  // The busy check is a function that runs at call time, since groups built later still add their
  // own work to the lifecycle.
  const idleInstaller = new IdleInstaller(host, updateService, () => lifecycle.isBusy());
  const notifications = new NotificationService(host, windowManager, workspaceContextController);

  sessionManager.events.addUserNoticeListener((notice) => notifications.showSessionNotification(notice));
  sessionManager.connect({
    showNotification: (title, body) => notifications.showNotification(title, body),
    fullDiskAccess: {
      probe: () => probeFullDiskAccess(host.app.platform),
      notifyMissing: ({ title, body }) =>
        notifications.showCapabilityBlockNotification(title, body, PRIVACY_PANES.fullDiskAccess),
    },
  });
  windowManager.on('stateChanged', () => {
    // Windows that close because the application is ending must come back at the next start.
    if (!lifecycle.isQuitting) workspaceContextController.persistAllWindowContexts();
  });
  // Runs for both gain and loss of the focus: the context controller hears of both, the idle
  // installer of the loss alone.
  windowManager.on('focusChanged', (windowId, focused) => {
    workspaceContextController.handleWindowFocusChange(windowId);
    if (!focused) idleInstaller.noteWindowBlur();
  });
  authProvider.setAuthLossWindowResetHandler(() =>
    workspaceContextController.resetAllWindowsToUnauthenticatedShell(),
  );
  // Handed over as a function, so each lookup collects the folders anew and covers workspaces and
  // sessions added since start-up.
  setWorkingFolderSource(() => listWorkingFolders(services));
  createApplicationMenu({
    host,
    zoom: services.zoom,
    windowManager,
    updateService,
    // Each step waits for the one before, so the agents are torn down before the logout begins. A
    // rejection in either awaited call leaves the later steps undone.
    async signOut() {
      await sessionManager.destroyManagedAgents();
      await authProvider.logout();
      clearAuthenticatedUser();
    },
  });

  return {
    workspaceContextController,
    workspaceTransitions: new WorkspaceTransitionCoordinator(
      backendFetch,
      workspaceContextController,
      sessionManager,
    ),
    notifications,
    appBadge: createAppBadge(services),
    introOverlay: new IntroOverlay(host, windowManager),
    updateService,
    idleInstaller,
  };
}
