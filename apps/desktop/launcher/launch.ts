import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { resolveBackendConfig, usesLocalBackend } from '@ostral/main/backend/backend-config';
import { startApp } from '@ostral/main/bootstrap/start-app';
import { localBackendUrl, withLocalBackend } from './local-backend';

/** Decides where the backend is, and runs the main process on the host. */
export async function launch(host: Host): Promise<void> {
  const { isPackaged } = host.app;
  try {
    if (!usesLocalBackend({ isPackaged })) return await startApp(host, resolveBackendConfig({ isPackaged }));
    const url = localBackendUrl();
    const backend = resolveBackendConfig({ isPackaged, localBackendUrl: url.origin });
    await startApp(withLocalBackend(host, url), { ...backend, desktopResourceBridgeEnabled: false });
  } catch (error) {
    console.error(`Ostral could not start. ${toErrorMessage(error)}`);
    host.app.exit(1);
  }
}
