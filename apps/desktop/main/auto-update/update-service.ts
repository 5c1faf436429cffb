import type { Attributes } from '@opentelemetry/api';
import {
  CANNOT_UPDATE_MESSAGE,
  type UpdateInfo,
  type UpdateInstallOutcome,
} from '@ostral/contract/update-info';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { Emitter } from '@ostral/host/emitter';
import type { Release, UpdatesFacet } from '@ostral/host/facets/updates';
import type { Host } from '@ostral/host/host';
import { clearDismissedUpdateVersion, consumePreUpdateSilent } from '@ostral/shared/config/update-markers';
import { mainLog } from '@ostral/shared/logging/logger';
import semver from 'semver';
import { broadcast } from '../ipc/broadcast';
import { failureMessage } from '../ipc/failure-message';
import { recordEventSpan } from '../telemetry/event-span';
import { storeInstallMarkers } from './install-markers';
import { deleteUpdateCache } from './update-cache';
import { formatUpdateErrorMessage, recordUpdateError } from './update-errors';

interface UpdateServiceEvents {
  latestVersionChanged: [previous: string, next: string];
  ready: [];
}

/**
 * The state of the application's update. It becomes "ready" only on the client's word, because the client
 * alone checks an installer against the feed's hash; it also reuses a cached one that passes.
 */
export class UpdateService {
  private info: UpdateInfo;
  private checkInFlight: Promise<UpdateInfo> | undefined;
  private pendingInstall: { relaunch: boolean } | undefined;
  private readonly events = new Emitter<UpdateServiceEvents>();

  readonly on = this.events.on;

  constructor(private readonly host: Pick<Host, 'app' | 'updates'>) {
    this.info = {
      available: false,
      currentVersion: host.app.version,
      latestVersion: null,
      downloadState: 'idle',
      downloadProgress: 0,
    };
    if (host.updates) this.follow(host.updates);
    else this.info.cannotUpdateItself = true;
  }

  getUpdateInfo(): UpdateInfo {
    return { ...this.info };
  }

  /** Whether the application is quitting in order to be updated. */
  isUpdating(): boolean {
    return this.pendingInstall !== undefined;
  }

  /** Callers share a check in flight. A failure is reported in the answer. */
  checkForUpdates({ autoDownload = true } = {}): Promise<UpdateInfo> {
    this.checkInFlight ??= this.check(autoDownload).finally(() => {
      this.checkInFlight = undefined;
    });
    return this.checkInFlight;
  }

  async downloadUpdate(): Promise<UpdateInfo> {
    const { downloadState, available, latestVersion } = this.info;
    if (['ready', 'downloading', 'installing'].includes(downloadState)) return this.getUpdateInfo();
    if (!available || !latestVersion) return this.checkForUpdates();
    this.set({ downloadState: 'downloading', downloadProgress: 0 });
    try {
      await this.client.download();
    } catch (error) {
      this.fail(error, 'Download failed', 'update_download_failed');
    }
    return this.getUpdateInfo();
  }

  /**
   * Quits the application, and the quit ends with `runInstaller`. `mayQuit` is asked last: the feed can take a while to
   * answer, and the user may be back by then.
   */
  async installUpdate({ silent = false, mayQuit = (): boolean => true } = {}): Promise<UpdateInstallOutcome> {
    const { downloadState, latestVersion: downloadedVersion } = this.info;
    if (downloadState !== 'ready') throw new Error('No update ready to install');
    await this.checkForUpdates({ autoDownload: false });
    // It also differs when something has deleted the download.
    if (this.client.getDownloadedVersion() !== downloadedVersion) {
      mainLog.info(
        `[auto-update] The download of v${downloadedVersion} is stale or gone: the feed names v${this.info.latestVersion}`,
      );
      if (this.info.downloadState === 'ready') this.set({ downloadState: 'available', downloadProgress: 0 });
      void this.downloadUpdate();
      return { fired: false, reason: 'stale-manifest-redownload' };
    }
    if (!mayQuit()) return { fired: false, reason: 'in-use' };
    if (!this.pendingInstall) this.quitToInstall(silent);
    return { fired: true };
  }

  /** The end of a quit that `installUpdate` began. Rejects when the installer does not start. */
  async runInstaller(): Promise<never> {
    try {
      return await this.client.quitAndInstall({ relaunch: this.pendingInstall?.relaunch ?? true });
    } catch (error) {
      // The user starts the application by hand now, and its windows must take the focus.
      consumePreUpdateSilent();
      this.fail(error, 'Install failed', 'update_install_failed');
      throw new Error(this.info.error, { cause: error });
    }
  }

  clearUpdateCache(): void {
    deleteUpdateCache(this.host.app);
    this.set({ downloadState: 'idle', downloadProgress: 0 });
  }

  /** The client installs a ready update when the application quits. */
  persistAutoInstallOnQuitMarkers(): void {
    if (this.info.downloadState === 'ready') storeInstallMarkers(this.info.currentVersion);
  }

  recordBannerAction(action: 'restart_now' | 'restart_when_idle'): void {
    this.mark('banner-action', {
      ...this.target(),
      'update.action': action,
      'update.download_state': this.info.downloadState,
    });
  }

  /** Changes the snapshot and pushes it. An earlier error is forgotten unless the change names one. */
  set(change: Partial<UpdateInfo>): void {
    const { error: _forgotten, ...kept } = this.info;
    this.info = { ...kept, ...change };
    broadcast('UPDATE_AVAILABLE', this.getUpdateInfo());
  }

  private get client(): UpdatesFacet {
    if (!this.host.updates) throw new Error(CANNOT_UPDATE_MESSAGE);
    return this.host.updates;
  }

  private async check(autoDownload: boolean): Promise<UpdateInfo> {
    try {
      // A copy that was unpacked by hand has a feed, but no way to replace itself.
      if (!(await this.host.updates?.check())) return this.refuse();
    } catch (error) {
      this.fail(error, 'Check failed', 'update_check_failed');
    }
    if (autoDownload && this.info.downloadState === 'available') void this.downloadUpdate();
    return this.getUpdateInfo();
  }

  /** Only the caller hears of this: it is no failure that every window should show. */
  private refuse(): UpdateInfo {
    return {
      ...this.info,
      downloadState: 'error',
      error: CANNOT_UPDATE_MESSAGE,
      cannotUpdateItself: true,
    };
  }

  private quitToInstall(silent: boolean): void {
    const { app } = this.host;
    this.mark('install', {
      ...this.target(),
      'app.path': app.paths.application,
      'app.is_packaged': app.isPackaged,
    });
    this.set({ downloadState: 'installing' });
    clearDismissedUpdateVersion();
    storeInstallMarkers(app.version, silent);
    this.pendingInstall = { relaunch: !(silent && app.platform === 'win32') };
    app.quit();
  }

  private follow(client: UpdatesFacet): void {
    client.configure({
      installOnQuit: true,
      allowPrerelease: false,
      allowDowngrade: semver.parse(this.info.currentVersion)?.prerelease.length === 0,
      channel: 'latest',
      logger: { ...mainLog, debug: mainLog.info },
    });
    client.on('checking', () => this.mark('checking'));
    client.on('available', (release) => this.onAvailable(release));
    client.on('notAvailable', ({ version }) => {
      this.mark('up-to-date', { 'update.checked_version': version });
      this.set({ available: false, latestVersion: version, downloadState: 'idle', downloadProgress: 0 });
    });
    client.on('progress', (percent) => {
      this.info = {
        ...this.info,
        downloadState: 'downloading',
        downloadProgress: Math.round(percent),
        error: undefined,
      };
      broadcast('UPDATE_DOWNLOAD_PROGRESS', this.info.downloadProgress);
    });
    client.on('downloaded', (release) => {
      this.mark('downloaded', { 'update.target_version': release.version });
      this.setRelease(release, 'ready');
    });
    client.on('error', (error) => this.fail(error, 'Error', 'auto_update_error'));
  }

  private onAvailable(release: Release): void {
    const { version } = release;
    const previous = this.info.latestVersion;
    this.mark('available', { 'update.target_version': version });
    if (previous && previous !== version) this.events.emit('latestVersionChanged', previous, version);
    const downloaded = this.client.getDownloadedVersion();
    if (downloaded === version) {
      this.setRelease(release, 'ready');
      return;
    }
    if (downloaded) deleteUpdateCache(this.host.app);
    this.setRelease(release, 'available');
  }

  private setRelease({ version, releaseNotes }: Release, downloadState: 'available' | 'ready'): void {
    const isReady = downloadState === 'ready';
    this.set({
      available: true,
      latestVersion: version,
      releaseNotes,
      downloadState,
      downloadProgress: isReady ? 100 : 0,
    });
    if (isReady) this.events.emit('ready');
  }

  private fail(error: unknown, operation: string, errorType: string): void {
    const { platform, version } = this.host.app;
    const { downloadState } = this.info;
    const message = formatUpdateErrorMessage(failureMessage(error, ''), platform) || operation;
    recordUpdateError(error, operation, platform, {
      ...this.target(),
      'error.type': errorType,
      'error.formatted': message,
      'app.version': version,
      'os.platform': platform,
      'update.download_state': downloadState,
    });
    // A dropped connection says nothing about an update that is already on disk.
    if (downloadState === 'ready' && isTransientNetworkError(error)) return;
    this.set({ downloadState: 'error', error: message });
  }

  private target(): Attributes {
    return { 'update.target_version': this.info.latestVersion ?? 'unknown' };
  }

  private mark(event: string, attributes: Attributes = {}): void {
    const { version, platform } = this.host.app;
    mainLog.info(`[auto-update] ${event}`, attributes);
    recordEventSpan(`auto-update.${event}`, {
      'app.version': version,
      'os.platform': platform,
      ...attributes,
    });
  }
}
