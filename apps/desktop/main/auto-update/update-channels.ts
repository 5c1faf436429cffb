/*
 * Connects the update channels to the update service and the idle installer. Most handlers pass
 * the call on, while the two install channels also record which banner button was used, and values
 * from the sender are checked before use.
 */
import type { ChannelRegistry } from '@ostral/host/facets/channels';
import { getDismissedUpdateVersion, setDismissedUpdateVersion } from '@ostral/shared/config/update-markers';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import type { IdleInstaller } from './idle-installer';
import type { UpdateService } from './update-service';

export function registerUpdateChannels(
  channels: ChannelRegistry,
  { updateService, idleInstaller }: { updateService: UpdateService; idleInstaller: IdleInstaller },
): void {
  channels.handle('UPDATE_CHECK', () => updateService.checkForUpdates());
  channels.handle('UPDATE_DOWNLOAD', () => updateService.downloadUpdate());
  channels.handle('UPDATE_GET_INFO', () => updateService.getUpdateInfo());
  channels.handle('UPDATE_CLEAR_CACHE', () => updateService.clearUpdateCache());
  channels.handle('UPDATE_DISMISS', (_sender, version) =>
    setDismissedUpdateVersion(z.string().parse(version)),
  );
  channels.handle('UPDATE_GET_DISMISSED', () => getDismissedUpdateVersion());
  channels.handle('UPDATE_INSTALL', () => {
    // Recorded first, since a successful install ends the application.
    updateService.recordBannerAction('restart_now');
    return updateService.installUpdate();
  });
  channels.handle('UPDATE_SCHEDULE_IDLE_INSTALL', (_sender, version) => {
    const { latestVersion } = updateService.getUpdateInfo();
    // The window may still show an older version than the latest one. Such a request is logged and
    // dropped, so that the user's consent is not carried over to another version.
    if (!latestVersion || latestVersion !== version) {
      ipcLog.warn(
        `[auto-update] Ignoring schedule-idle-install for v${version}: the latest is ${latestVersion ?? 'none'}`,
      );
      return;
    }
    updateService.recordBannerAction('restart_when_idle');
    idleInstaller.scheduleIdleInstall(latestVersion);
  });
}
