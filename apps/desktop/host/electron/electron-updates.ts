import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import electronUpdater, { type UpdateInfo } from 'electron-updater';
import { Emitter } from '../emitter';
import type { Release, UpdateEvents, UpdatesFacet } from '../facets/updates';

function toRelease({ version, releaseNotes }: UpdateInfo): Release {
  return { version, releaseNotes: typeof releaseNotes === 'string' ? releaseNotes : null };
}

/** Undefined unless the build was packaged with a release feed. */
export function createElectronUpdates(): UpdatesFacet | undefined {
  if (!app.isPackaged || !existsSync(join(process.resourcesPath, 'app-update.yml'))) return undefined;
  const client = electronUpdater.autoUpdater;
  const events = new Emitter<UpdateEvents>();
  let downloadedVersion: string | null = null;

  client.on('checking-for-update', () => events.emit('checking'));
  client.on('update-available', (info) => events.emit('available', toRelease(info)));
  client.on('update-not-available', (info) => events.emit('notAvailable', toRelease(info)));
  client.on('download-progress', ({ percent }) => events.emit('progress', percent));
  client.on('error', (error) => events.emit('error', error));
  client.on('update-downloaded', (info) => {
    downloadedVersion = info.version;
    events.emit('downloaded', toRelease(info));
  });

  return {
    on: events.on,
    get autoDownload() {
      return client.autoDownload;
    },
    set autoDownload(enabled) {
      client.autoDownload = enabled;
    },
    configure({ installOnQuit, channel, ...settings }) {
      // The channel first: setting it turns downgrades on.
      Object.assign(client, { channel }, settings, { autoInstallOnAppQuit: installOnQuit });
    },
    async check() {
      const result = await client.checkForUpdates();
      return result && toRelease(result.updateInfo);
    },
    download: async () => void (await client.downloadUpdate()),
    getDownloadedVersion: () => downloadedVersion,
    quitAndInstall({ relaunch }) {
      client.autoRunAppAfterInstall = relaunch;
      client.quitAndInstall(false, relaunch);
    },
  };
}
