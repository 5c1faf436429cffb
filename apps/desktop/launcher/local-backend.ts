import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { type LocalBackend, startLocalBackend } from '@ostral/local-backend/server';
import { resolveOstralAppReturnPort } from '@ostral/shared/auth/return-ports';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';

/** Each instance has its own stable port, this far above its browser-return port. */
const PORT_ABOVE_APP_RETURN = 100;

export function localBackendUrl(): URL {
  const port = process.env.OSTRAL_BACKEND_PORT || resolveOstralAppReturnPort() + PORT_ABOVE_APP_RETURN;
  return new URL(`http://127.0.0.1:${port}`);
}

/**
 * A host that is ready only once the local backend listens at `url`. So the main process, which sends no
 * token before it is ready, never sends one to a stranger on that port; and a second launch, which hands its
 * arguments over before that, does not trip over the first one's backend.
 */
export function withLocalBackend(host: Host, url: URL): Host {
  let backend: LocalBackend | undefined;
  let ready: Promise<void> | undefined;
  let isSecondInstance = false;

  async function becomeReady(): Promise<void> {
    if (isSecondInstance) return host.app.whenReady();
    try {
      backend = await startLocalBackend({
        dataDir: join(getConfigDir(), 'backend'),
        resourcesDir: host.app.paths.resources,
        port: Number(url.port),
        appReturnPort: resolveOstralAppReturnPort(),
        appWorkspaces: getWorkspaces,
        env: process.env,
        testSecret: process.env.E2E_TEST_SECRET || undefined,
      });
    } catch (error) {
      await explainWithoutTerminal(error);
      throw error;
    }
    // Until it is closed, the newest work is only in the database's journal, which a copy of the file would miss.
    const { db } = backend.context;
    process.once('exit', () => db.close());
    await host.app.whenReady();
  }

  async function explainWithoutTerminal(error: unknown): Promise<void> {
    if (!host.app.isPackaged) return;
    await host.app.whenReady();
    const detail = toErrorMessage(error);
    await host.dialogs.showMessageBox({
      type: 'error',
      message: 'Ostral could not start.',
      detail,
      buttons: ['OK'],
    });
  }

  return {
    ...host,
    app: {
      ...host.app,
      async requestSingleInstanceLock() {
        isSecondInstance = !(await host.app.requestSingleInstanceLock());
        return !isSecondInstance;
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
}
