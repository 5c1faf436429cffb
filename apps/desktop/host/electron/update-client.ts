import { type EventEmitter, once } from 'node:events';
import { existsSync } from 'node:fs';
import type { AppUpdater, UpdateInfo } from 'electron-updater';
import { Emitter } from '../emitter';
import type { Release, UpdateEvents, UpdatesFacet } from '../facets/updates';

/** The system may want a password first. */
const INSTALLER_START_LIMIT_MS = 3 * 60_000;

function toRelease({ version, releaseNotes }: UpdateInfo): Release {
  return { version, releaseNotes: typeof releaseNotes === 'string' ? releaseNotes : null };
}

interface Download {
  release: Release;
  file: string;
  /** Rejects when macOS refuses it. */
  taken: Promise<unknown>;
  isReady: boolean;
}

/**
 * A download is ready once the system has taken it. Only macOS has an updater of its own for that, `macUpdater`, which
 * first unpacks and checks it.
 */
export function adaptUpdateClient(client: AppUpdater, macUpdater?: EventEmitter): UpdatesFacet {
  const events = new Emitter<UpdateEvents>();
  let download: Download | undefined;
  let downloading: Promise<void> | undefined;
  let installsOnQuit = false;

  function findDownload(): Download | undefined {
    if (download && !existsSync(download.file)) download = undefined;
    return download;
  }

  function getDownloadedVersion(): string | null {
    const found = findDownload();
    return found?.isReady ? found.release.version : null;
  }

  async function downloadUpdate(): Promise<void> {
    await client.downloadUpdate();
    const fetched = download;
    await fetched?.taken;
    // The feed has named another release meanwhile, or none.
    if (!fetched || fetched !== download) return;
    fetched.isReady = true;
    events.emit('downloaded', fetched.release);
  }

  // The client keeps naming an installer that has been deleted, and removes the running AppImage before it
  // notices. So at quit it must find that its download is still there, and the feed's current release.
  Object.defineProperty(client, 'autoInstallOnAppQuit', {
    get: () => installsOnQuit && findDownload() !== undefined,
  });

  // A check would download an update that is already here once more, and have macOS prepare all of it again.
  client.autoDownload = false;
  client.on('checking-for-update', () => events.emit('checking'));
  client.on('update-available', (info) => {
    events.emit('available', toRelease(info));
    if (download?.release.version !== info.version) download = undefined;
  });
  client.on('update-not-available', (info) => {
    download = undefined;
    events.emit('notAvailable', toRelease(info));
  });
  client.on('download-progress', ({ percent }) => events.emit('progress', percent));
  client.on('error', (error) => events.emit('error', error));
  client.on('update-downloaded', (info) => {
    const taken = macUpdater ? once(macUpdater, 'update-downloaded') : Promise.resolve();
    // Also where the client gives up before anybody waits for it.
    taken.catch(() => {});
    download = { release: toRelease(info), file: info.downloadedFile, taken, isReady: false };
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
    download() {
      // A check may ask for it again while macOS is at it.
      downloading ??= downloadUpdate().finally(() => {
        downloading = undefined;
      });
      return downloading;
    },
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
