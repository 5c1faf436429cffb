/*
 * Takes the application from a ready host to open windows and a running session runtime.
 * `onAppReady` prepares the desktop and the config folder, builds the services and hands them to
 * its caller, and then `runStartup` goes through the remaining steps in a fixed order. Steps
 * wrapped in `nonFatal` may fail without ending the startup. Another error marks the session
 * runtime as failed, and `reportFailure` then decides whether the process goes on or exits. The
 * outcome reaches the caller as a boolean, not as an exception.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { getLogFilePath, isDebugMode, mainLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { track } from '../analytics/analytics';
import { broadcastInvalidation } from '../ipc/broadcast';
import { startPerformanceMetrics } from '../telemetry/telemetry';
import { reopenLastWindow } from '../window/initial-windows';
import { registerIpcHandlers } from './ipc-handlers';
import type { Launch } from './launch';
import { nonFatal } from './non-fatal';
import { createServices, type Services } from './services';
import { runAgentSmoke } from './steps/agent-smoke';
import { prepareConfigFolder } from './steps/config-folder';
import { reportDamagedChats } from './steps/damaged-chats';
import { prepareDesktop } from './steps/desktop';
import { openFirstWindows } from './steps/first-windows';
import { findGitBash } from './steps/git-bash';
import { checkHealth } from './steps/health-checks';
import { startUpdates } from './steps/updates';
import { prepareWorkspaces } from './steps/workspaces';

/**
 * Ready is marked only after `lifecycle.start` has resolved. When a service fails to start, the
 * error skips that line and the `catch` in `onAppReady` marks the runtime as failed instead.
 */
async function startSessionRuntime({ lifecycle, smoke, startupReadiness }: Services): Promise<void> {
  smoke.trace('startup.session-init.begin');
  await lifecycle.start();
  startupReadiness.markReady('sessionRuntime');
  smoke.trace('startup.session-init.complete');
}

/** Each page would ask for this once it has loaded, and then wait for it. Until then this process has time. */
function watchShownWorkspaces({ windowManager, workspaceContextController }: Services): void {
  // A workspace without an open window is passed over, so this has to run after
  // `openFirstWindows`.
  for (const { id } of getWorkspaces()) {
    if (windowManager.getAllWindowsForWorkspace(id).length > 0) workspaceContextController.watchWorkspace(id);
  }
}

/** The user may have changed something elsewhere, in the browser for instance, while they were away. */
function refreshOnFocus({ windowManager, teamMemorySync, announcementPoller }: Services): void {
  windowManager.on('focusChanged', (_windowId, focused) => {
    if (!focused) return;
    // Nothing waits for this sync. `nonFatal` catches its failure, which would otherwise become an
    // unhandled rejection.
    void nonFatal('[TeamMemory] Focus sync failed:', () => teamMemorySync.sync());
    announcementPoller.kick();
    broadcastInvalidation('integrations');
  });
}

/**
 * The order matters: handlers are registered before a window can load a page that calls them, and
 * the session runtime starts once the first windows are open.
 */
async function runStartup(services: Services, unreadableConfig: string | undefined): Promise<void> {
  registerIpcHandlers(services);
  // The two run side by side. A failure of the localhost bridge is only logged, but one in
  // `prepareWorkspaces` ends the startup, because no windows could be opened on top of it.
  await Promise.all([
    nonFatal('[BrowserReturn] Failed to start localhost return bridge:', () =>
      services.browserReturnServer.start(),
    ),
    prepareWorkspaces(services),
  ]);
  await openFirstWindows(services, unreadableConfig);
  // Not awaited, so the search goes on while the session runtime starts.
  void nonFatal('Failed to look for Git Bash:', () => findGitBash(services.host));
  await withSpan('startup.session_init', {}, () => startSessionRuntime(services));
  await nonFatal('Failed to look for damaged chats:', () => reportDamagedChats(services));
  refreshOnFocus(services);
  await checkHealth(services.backend);
  watchShownWorkspaces(services);
  services.powerManager.init();
  startUpdates(services);

  // Counted at this point, after the windows were opened, so that `window_count` covers them.
  track('desktop_app_opened', {
    workspace_count: getWorkspaces().length,
    window_count: services.windowManager.getAllWindows().length,
  });
  mainLog.info('App initialized successfully');
  services.smoke.markInitialized();
  startPerformanceMetrics(services.host.app.getProcessFigures);
  if (isDebugMode()) mainLog.info('Debug mode enabled - logs at:', getLogFilePath());
  await runAgentSmoke(services);
}

/**
 * There are three outcomes: with a window open the process stays, without one it shows a dialog
 * and then exits, and in strict smoke mode it exits at once, windows or not.
 */
async function reportFailure({ host, settings, smoke }: Launch, error: unknown): Promise<void> {
  const message = toErrorMessage(error);
  smoke.trace('startup.failed', error);
  mainLog.error('Failed to initialize app:', message);
  // An open window shows the error itself. Without one, the process would hold the lock unseen.
  if (host.windows.getAll().length > 0 && !settings.strictSmokeMode) return;
  if (!settings.strictSmokeMode) {
    await host.dialogs.showMessageBox({
      type: 'error',
      message: `${host.app.getName()} could not start.`,
      detail: message,
      buttons: ['Quit'],
    });
  }
  // Reached only after the dialog has been answered, or without one in strict smoke mode. The code
  // 1 tells whoever started the process that it failed.
  host.app.exit(1);
}

/** Builds the services, opens the first windows and starts the session runtime. False when that failed. */
export async function onAppReady(
  launch: Launch,
  onServicesBuilt: (services: Services) => void,
): Promise<boolean> {
  const { host, smoke } = launch;
  const { version, platform, isPackaged } = host.app;
  smoke.trace('startup.whenReady');
  try {
    await prepareDesktop(launch);
    // The copy that was just moved to the Applications folder takes over from this one.
    if (launch.lifecycle.isQuitting) return false;
    await withSpan(
      'app.startup',
      { 'app.version': version, 'os.platform': platform, 'app.is_packaged': isPackaged },
      async () => {
        smoke.trace('startup.begin');
        const { unreadableConfig } = prepareConfigFolder(launch.backend);
        const services = createServices(launch);
        // Handed over before the first startup step, so that the caller has the services, for a
        // quit for instance, even while a later step hangs or after it fails.
        onServicesBuilt(services);
        try {
          await runStartup(services, unreadableConfig);
        } catch (error) {
          // Whichever step failed, no request may be left waiting.
          services.startupReadiness.markFailed('sessionRuntime', error);
          // Thrown on, so that the outer `catch` reports it and `onAppReady` answers false.
          throw error;
        } finally {
          // Registered in `finally`, so it also works after a failed startup that left a window
          // open. Before that, an activation does nothing here and cannot open a window next to
          // the first ones.
          host.app.on('activate', () => {
            if (launch.lifecycle.isQuitting || services.introOverlay.isPlaying()) return;
            reopenLastWindow(services.windowManager);
          });
        }
      },
    );
    return true;
  } catch (error) {
    await reportFailure(launch, error);
    return false;
  }
}
