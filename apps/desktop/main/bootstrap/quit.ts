import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';
import { flushAnalytics, trackAppClose } from '../analytics/analytics';
import type { UpdateService } from '../auto-update/update-service';
import { shutdownTelemetry } from '../telemetry/telemetry';
import type { EarlyLaunch } from './launch';
import type { Services } from './services';

type QuitServices = Pick<
  Services,
  'idleInstaller' | 'updateService' | 'windowManager' | 'workspaceContextController'
>;

/**
 * How the application ends, whoever asks for it: the user, the system, or an update. An update is a quit that ends by
 * starting the installer, and a restart is one whose installer starts the application again. In this order:
 *
 * 1. The request is held, and no later one starts a second quit. It asks the windows that are still open again.
 * 2. What the next start needs is written: the open windows, and that an update may be under way.
 * 3. The windows close, once their pages have saved what is being typed, and written down what was said. None can refuse,
 *    and one whose page hangs closes soon.
 * 4. Every service writes out what is pending and stops, each within a time limit.
 * 5. The process exits. For an update, the instance lock goes first, because the new version may start before this
 *    process has ended. Last, the installer starts.
 *
 * A log-off on Windows leaves little time for this, so what is pending is written out as soon as one is announced.
 */
export function handleQuit(
  { host, lifecycle }: Pick<EarlyLaunch, 'host' | 'lifecycle'>,
  getServices: () => QuitServices | undefined,
): void {
  const { app } = host;
  let isWantedAgain = false;
  // On macOS a second instance is another copy, a newer one perhaps, and this one must not come back in its place.
  app.on(app.platform === 'darwin' ? 'activate' : 'secondInstance', () => {
    isWantedAgain = lifecycle.isQuitting;
  });

  let closeWindows: (() => Promise<void> | undefined) | undefined;
  const stopHolding = app.on('beforeQuit', (event) => {
    event.preventDefault();
    if (lifecycle.isQuitting) return void closeWindows?.();
    lifecycle.isQuitting = true;
    quit(getServices()).catch((error) => {
      mainLog.error('Failed during app quit cleanup:', error);
      app.exit(1);
    });
  });

  /** `services` is absent when the quit came before they were built. */
  async function quit(services: QuitServices | undefined): Promise<void> {
    services?.idleInstaller.stop();
    services?.updateService.persistAutoInstallOnQuitMarkers();
    trackAppClose();
    // Without a window, the file already holds what the next start should open.
    if (services?.windowManager.hasWindows()) services.workspaceContextController.persistAllWindowContexts();

    closeWindows = () => services?.windowManager.closeAll();
    await closeWindows();
    await lifecycle.shutDown();
    await Promise.allSettled([flushAnalytics(), shutdownTelemetry()]);

    if (services?.updateService.isUpdating()) return install(services.updateService);
    // The new process has found the lock held, and given up. A waiting update is installed now, and must not be disturbed.
    if (isWantedAgain && !host.updates?.getDownloadedVersion()) app.relaunch?.();
    app.exit(0);
  }

  async function install(updateService: UpdateService): Promise<void> {
    for (const window of host.windows.getAll()) window.destroy();
    await app.releaseSingleInstanceLock();
    stopHolding();
    try {
      await updateService.runInstaller();
    } catch (error) {
      await host.dialogs.showMessageBox({
        type: 'error',
        message: `${app.getName()} could not be updated.`,
        detail: `${toErrorMessage(error)}\n\nStart ${app.getName()} again to go on with version ${app.version}.`,
        buttons: ['Quit'],
      });
      app.exit(1);
    }
  }

  app.on('sessionEnding', () => void lifecycle.flush());
  app.on('allWindowsClosed', () => {
    if (app.platform !== 'darwin' && !lifecycle.isQuitting) app.quit();
  });
}
