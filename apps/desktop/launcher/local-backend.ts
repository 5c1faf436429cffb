import { join } from 'node:path';
import type { Host } from '@ostral/host/host';
import { type LocalBackend, startLocalBackend } from '@ostral/local-backend/server';
import {
  type BackendConfig,
  resolveBackendConfig,
  usesLocalBackend,
} from '@ostral/main/backend/backend-config';
import {
  BACKEND_PORT_ABOVE_APP_RETURN,
  readExplicitBackendPort,
  resolveOstralAppReturnPort,
} from '@ostral/shared/auth/return-ports';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { settlePort } from './settle-port';

async function settlePorts(): Promise<{ port: number; appReturnPort: number }> {
  const usualReturnPort = resolveOstralAppReturnPort();
  const explicitPort = readExplicitBackendPort();
  const port = explicitPort ?? (await settlePort('backend', usualReturnPort + BACKEND_PORT_ABOVE_APP_RETURN));
  if (process.env.OSTRAL_APP_RETURN_PORT) return { port, appReturnPort: usualReturnPort };
  const appReturnPort = await settlePort('appReturn', usualReturnPort);
  if (appReturnPort !== usualReturnPort) process.env.OSTRAL_APP_RETURN_PORT = String(appReturnPort);
  return { port, appReturnPort };
}

/**
 * A host that is ready only once the local backend listens, unless the environment names another. So the main
 * process, which sends no token before it is ready, never sends one to a stranger on that port; and a second launch,
 * which hands its arguments over before that, does not trip over the first one's backend.
 */
export function withBackend(host: Host): { host: Host; getBackendConfig(): BackendConfig } {
  const { isPackaged } = host.app;
  const chosenReturnPort = process.env.OSTRAL_APP_RETURN_PORT;
  let backend: LocalBackend | undefined;
  let ready: Promise<void> | undefined;
  let isSecondInstance = false;

  async function becomeReady(): Promise<void> {
    if (isSecondInstance || !usesLocalBackend({ isPackaged })) return host.app.whenReady();
    backend = await startLocalBackend({
      dataDir: join(getConfigDir(), 'backend'),
      resourcesDir: host.app.paths.resources,
      ...(await settlePorts()),
      appWorkspaces: getWorkspaces,
      env: process.env,
      testSecret: process.env.E2E_TEST_SECRET || undefined,
    });
    // Until it is closed, the newest work is only in the database's journal, which a copy of the file would miss.
    const { db } = backend.context;
    process.once('exit', () => db.close());
    await host.app.whenReady();
  }

  const readyHost: Host = {
    ...host,
    app: {
      ...host.app,
      async requestSingleInstanceLock() {
        isSecondInstance = !(await host.app.requestSingleInstanceLock());
        return !isSecondInstance;
      },
      async releaseSingleInstanceLock() {
        // The successor would find the port taken, and move to another for good. It may inherit the environment too.
        await backend?.stop();
        if (!chosenReturnPort) delete process.env.OSTRAL_APP_RETURN_PORT;
        await host.app.releaseSingleInstanceLock();
      },
      whenReady() {
        ready ??= becomeReady();
        return ready;
      },
    },
    shell: {
      ...host.shell,
      openExternal(openedUrl) {
        backend?.noteOpenedUrl(openedUrl);
        return host.shell.openExternal(openedUrl);
      },
    },
  };
  return {
    host: readyHost,
    getBackendConfig: () => ({
      ...resolveBackendConfig({ isPackaged, localBackendUrl: backend?.url }),
      ...(backend && {
        desktopResourceBridgeEnabled: false,
        damagedDatabase: backend.context.db.damagedFile,
        stopLocalBackend: backend.stop,
      }),
    }),
  };
}
