/*
 * Builds the controller for signing in through the browser and the two routes back into the
 * application, deep links and the browser-return server. Both routes share one set of
 * dependencies, so a return through either focuses the windows in the same way and reaches the
 * same controller. Opening a workspace goes through the context controller of the desktop group,
 * which has to exist first. Failures of the sign-in are broadcast to the windows.
 */
import { loadAutomations } from '@ostral/shared/automations/automation-files';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { clearAuthenticatedUser, identifyUser, setAuthenticatedUserFromJwt } from '../../analytics/analytics';
import { createWebHandoffController } from '../../auth/web-handoff';
import { BrowserReturnServer } from '../../browser-return/browser-return-server';
import type { DeepLinkDeps } from '../../deep-links/handle-deep-link';
import { broadcast } from '../../ipc/broadcast';
import { createMigrationUploader } from '../../sync/migration-uploader';
import type { CoreServices } from './core';
import type { DesktopServices } from './desktop';
import type { LocalMcpServices } from './local-mcp';
import type { SessionGroup } from './sessions';

/** Signing in through the browser, and the ways back from it. */
export function createAccountServices(
  services: CoreServices & SessionGroup & LocalMcpServices & DesktopServices,
) {
  const {
    host,
    backend,
    settings,
    lifecycle,
    windowManager,
    workspaceContextController,
    broadcastInvalidation,
  } = services;
  const analytics = { setAuthenticatedUserFromJwt, clearAuthenticatedUser, identifyUser };
  const webHandoffController = createWebHandoffController({
    ...services,
    analytics,
    webUrl: backend.webUrl,
    openUrl: (url) => host.shell.openExternal(url),
    emitFailure: (failure) => broadcast('WEB_HANDOFF_RESOLVED', failure),
  });
  const deepLinkDeps: DeepLinkDeps = {
    windows: {
      // Focuses the application before the window, and hands back what focusFirstWindow returns.
      bringToFront() {
        host.app.focus();
        return windowManager.focusFirstWindow();
      },
      openWorkspace(context) {
        host.app.focus();
        workspaceContextController.openInWorkspace(context);
      },
    },
    getWebHandoffController: () => webHandoffController,
  };
  // Port management is on only in an unpackaged build outside strict smoke mode; a packaged build
  // turns it off whatever the setting says.
  const browserReturnServer = new BrowserReturnServer(
    { ...deepLinkDeps, broadcastInvalidation, localMcp: services.localMcp },
    { enableDevOAuthPortManagement: !host.app.isPackaged && !settings.strictSmokeMode },
  );
  lifecycle.add({ name: 'the browser-return server', stop: () => browserReturnServer.stop() });
  return {
    analytics,
    webHandoffController,
    deepLinkDeps,
    browserReturnServer,
    migrationUploader: createMigrationUploader(services.backendFetch, {
      workspaces: getWorkspaces,
      loadAutomations,
    }),
  };
}
