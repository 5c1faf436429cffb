import { mainLog } from '@ostral/shared/logging/logger';
import { flushAnalytics, trackAppClose } from '../analytics/analytics';
import { shutdownTelemetry } from '../telemetry/telemetry';
import type { EarlyLaunch } from './launch';
import type { Services } from './services';

/** `services` is absent when the quit came before they were built. */
async function cleanUp({ lifecycle }: EarlyLaunch, services: Services | undefined): Promise<void> {
  services?.idleInstaller.stop();
  services?.updateService.persistAutoInstallOnQuitMarkers();
  trackAppClose();
  // Without a window, the file already holds what the next start should open.
  if (services?.windowManager.hasWindows()) services.workspaceContextController.persistAllWindowContexts();
  await lifecycle.shutDown();
  await Promise.allSettled([flushAnalytics(), shutdownTelemetry()]);
}

/** Holds every quit request until the clean-up has run, which happens once and within a time limit. */
export function handleQuit(launch: EarlyLaunch, getServices: () => Services | undefined): void {
  const { host, lifecycle } = launch;
  const { app } = host;

  async function finishAppQuit(): Promise<void> {
    const services = getServices();
    await cleanUp(launch, services);
    if (!services?.updateService.isUpdating()) return app.exit(0);
    mainLog.info('[auto-update] The updater finishes the quit');
    stopHolding();
    // A window that asks its page before closing would cancel the quit.
    for (const window of host.windows.getAll()) window.destroy();
    app.quit();
  }

  const stopHolding = app.on('beforeQuit', (event) => {
    event.preventDefault();
    if (lifecycle.isQuitting) return;
    lifecycle.isQuitting = true;
    finishAppQuit().catch((error) => {
      mainLog.error('Failed during app quit cleanup:', error);
      app.exit(1);
    });
  });

  app.on('allWindowsClosed', () => {
    if (app.platform !== 'darwin') app.quit();
  });
}
