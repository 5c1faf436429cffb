import { existsSync } from 'node:fs';
import type { AppUpdater, UpdateInfo } from 'electron-updater';
import { Emitter } from '../emitter';
import type { Release, UpdateEvents, UpdatesFacet } from '../facets/updates';

/** macOS unpacks and checks the new version first, where it has not done so since the download. */
const INSTALLER_START_LIMIT_MS = 3 * 60_000;

function toRelease({ version, releaseNotes }: UpdateInfo): Release {
  return { version, releaseNotes: typeof releaseNotes === 'string' ? releaseNotes : null };
}

export function adaptUpdateClient(client: AppUpdater): UpdatesFacet {
  const events = new Emitter<UpdateEvents>();
  let downloaded: { version: string; file: string } | undefined;
  let installsOnQuit = false;

  function getDownloadedVersion(): string | null {
    if (downloaded && !existsSync(downloaded.file)) downloaded = undefined;
    return downloaded?.version ?? null;
  }

  // The client keeps naming an installer that has been deleted, and removes the running AppImage before it
  // notices. So at quit it must find that its download is still there, and the feed's current release.
  Object.defineProperty(client, 'autoInstallOnAppQuit', {
    get: () => installsOnQuit && getDownloadedVersion() !== null,
  });

  // A check would download an update that is already here once more, and have macOS prepare all of it again.
  client.autoDownload = false;
  client.on('checking-for-update', () => events.emit('checking'));
  client.on('update-available', (info) => {
    events.emit('available', toRelease(info));
    if (getDownloadedVersion() !== info.version) downloaded = undefined;
  });
  client.on('update-not-available', (info) => {
    downloaded = undefined;
    events.emit('notAvailable', toRelease(info));
  });
  client.on('download-progress', ({ percent }) => events.emit('progress', percent));
  client.on('error', (error) => events.emit('error', error));
  client.on('update-downloaded', (info) => {
    downloaded = { version: info.version, file: info.downloadedFile };
    events.emit('downloaded', toRelease(info));
  });

  return {
    on: events.on,
    configure({ installOnQuit, channel, ...settings }) {
      // The channel first: setting it turns downgrades on.
      Object.assign(client, { channel }, settings);
      installsOnQuit = installOnQuit;
    },
    async check() {
      const result = await client.checkForUpdates();
      return result && toRelease(result.updateInfo);
    },
    download: async () => void (await client.downloadUpdate()),
    getDownloadedVersion,
    async quitAndInstall({ relaunch }) {
      if (!getDownloadedVersion()) throw new Error('The downloaded update is gone. Check for updates again.');
      // The client reports an installer that does not start only through its event.
      const failed = Promise.withResolvers<never>();
      events.on('error', failed.reject);
      setTimeout(
        () => failed.reject(new Error('The installer did not start.')),
        INSTALLER_START_LIMIT_MS,
      ).unref();
      client.autoRunAppAfterInstall = relaunch;
      client.quitAndInstall(false, relaunch);
      return failed.promise;
    },
  };
}
