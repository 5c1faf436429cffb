import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { BackendConfig } from '../backend/backend-config';
import { removeAppData } from './remove-app-data';

interface ResetDeps {
  host: Host;
  backend: Pick<BackendConfig, 'stopLocalBackend'>;
  lifecycle: { isQuitting: boolean; shutDown(): Promise<void> };
}

/** A reset ends the application: a service left running would write its state straight back. */
export function registerResetChannel({ host, backend, lifecycle }: ResetDeps): void {
  host.channels.handle('APP_RESET', async () => {
    const workspaceRoots = getWorkspaces().map(({ rootPath }) => rootPath);
    lifecycle.isQuitting = true;
    try {
      await lifecycle.shutDown();
      // Windows deletes no file that is open.
      await backend.stopLocalBackend?.();
      const left = await removeAppData(getConfigDir(), workspaceRoots);
      if (left.length > 0)
        throw new Error(`Delete these by hand once Ostral has closed:\n${left.join('\n')}`);
      mainLog.info('App reset complete - cleared all credentials and config');
    } catch (error) {
      mainLog.error('App reset error:', error);
      const message = 'Could not delete everything.';
      await host.dialogs.showMessageBox({
        type: 'error',
        message,
        detail: toErrorMessage(error),
        buttons: ['Quit'],
      });
    } finally {
      host.app.exit(0);
    }
  });
}
