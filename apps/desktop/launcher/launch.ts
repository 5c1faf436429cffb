import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { startApp } from '@ostral/main/bootstrap/start-app';
import { withBackend } from './local-backend';

/** Runs the main process on the host, with the local backend where no other is named. */
export async function launch(plainHost: Host): Promise<void> {
  const { host, getBackendConfig } = withBackend(plainHost);
  try {
    await startApp(host, getBackendConfig);
  } catch (error) {
    console.error(`Ostral could not start. ${toErrorMessage(error)}`);
    host.app.exit(1);
  }
}
