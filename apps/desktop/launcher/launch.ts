import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { startApp } from '@ostral/main/bootstrap/start-app';
import { withBackend } from './local-backend';

/** Runs the main process on the host, with the local backend where no other is named. */
export async function launch(plainHost: Host): Promise<void> {
  const { app, dialogs } = plainHost;
  const { host, getBackendConfig } = withBackend(plainHost);
  try {
    await startApp(host, getBackendConfig);
  } catch (error) {
    const detail = toErrorMessage(error);
    console.error(`Ostral could not start. ${detail}`);
    if (app.isPackaged) {
      // Nobody reads the terminal of an installed application.
      await app.whenReady();
      await dialogs.showMessageBox({
        type: 'error',
        message: 'Ostral could not start.',
        detail,
        buttons: ['OK'],
      });
    }
    app.exit(1);
  }
}
