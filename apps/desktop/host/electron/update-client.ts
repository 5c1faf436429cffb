import { existsSync } from 'node:fs';
import type { AppUpdater, UpdateInfo } from 'electron-updater';
import { Emitter } from '../emitter';
import type { Release, UpdateEvents, UpdatesFacet } from '../facets/updates';

function toRelease({ version, releaseNotes }: UpdateInfo): Release {
  return { version, releaseNotes: typeof releaseNotes === 'string' ? releaseNotes : null };
}

export function adaptUpdateClient(client: AppUpdater): UpdatesFacet {
  const events = new Emitter<UpdateEvents>();
  let downloaded: { version: string; file: string } | undefined;
  let installsOnQuit = false;

  // The client keeps naming an installer that has been deleted, and removes the running AppImage before it
  // notices. So it may install at quit only while its download is the feed's current release.
  function hold(download: typeof downloaded): void {
    downloaded = download;
    client.autoInstallOnAppQuit = installsOnQuit && download !== undefined;
  }

  function getDownloadedVersion(): string | null {
    if (downloaded && !existsSync(downloaded.file)) hold(undefined);
    return downloaded?.version ?? null;
  }

  client.on('checking-for-update', () => events.emit('checking'));
  client.on('update-available', (info) => {
    events.emit('available', toRelease(info));
    if (getDownloadedVersion() !== info.version) hold(undefined);
  });
  client.on('update-not-available', (info) => {
    hold(undefined);
    events.emit('notAvailable', toRelease(info));
  });
  client.on('download-progress', ({ percent }) => events.emit('progress', percent));
  client.on('error', (error) => events.emit('error', error));
  client.on('update-downloaded', (info) => {
    hold({ version: info.version, file: info.downloadedFile });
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
      Object.assign(client, { channel }, settings);
      installsOnQuit = installOnQuit;
      hold(downloaded);
    },
    async check() {
      const result = await client.checkForUpdates();
      // A download that fails has raised `error` already.
      result?.downloadPromise?.catch(() => {});
      return result && toRelease(result.updateInfo);
    },
    download: async () => void (await client.downloadUpdate()),
    getDownloadedVersion,
    quitAndInstall({ relaunch }) {
      if (!getDownloadedVersion()) throw new Error('The downloaded update is gone. Check for updates again.');
      // The client reports an installer that does not start only through its event.
      let failure: Error | undefined;
      const stopListening = events.on('error', (error) => {
        failure = error;
      });
      client.autoRunAppAfterInstall = relaunch;
      client.quitAndInstall(false, relaunch);
      stopListening();
      if (failure) throw failure;
    },
  };
}
