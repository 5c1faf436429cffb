import { Emitter } from '@ostral/host/emitter';
import type { UpdateEvents, UpdatesFacet } from '@ostral/host/facets/updates';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test, vi } from 'vitest';
import { IdleInstaller } from './idle-installer';
import { consumeInstallMarkers, verifyPostUpdateVersion } from './install-markers';
import { UpdateService } from './update-service';

/** The service over a scripted update client, with version 2.0.0 checked for and downloaded. */
async function setUp({ tampered = false } = {}) {
  setUpWorkspace();
  const feed = { version: '2.0.0', failure: undefined as Error | undefined };
  const events = new Emitter<UpdateEvents>();
  const release = () => ({ version: feed.version, releaseNotes: null });
  let downloaded: string | null = null;
  const updates = {
    on: events.on,
    autoDownload: true as boolean,
    configure: () => {},
    getDownloadedVersion: () => downloaded,
    quitAndInstall: vi.fn(),
    async check() {
      if (feed.failure) throw feed.failure;
      events.emit('available', release());
      if (updates.autoDownload) await updates.download();
      return release();
    },
    async download() {
      if (tampered) return events.emit('error', new Error('sha512 checksum mismatch'));
      downloaded = feed.version;
      events.emit('downloaded', release());
    },
  } satisfies UpdatesFacet;
  const host = { ...createMemoryHost(), updates };
  const service = new UpdateService(host);
  await service.checkForUpdates();
  return { host, service, feed, updates };
}

test('an installer that the client refuses is never ready', async () => {
  const { service } = await setUp({ tampered: true });
  expect(service.getUpdateInfo()).toMatchObject({
    downloadState: 'error',
    error: 'sha512 checksum mismatch',
  });
  await expect(service.installUpdate()).rejects.toThrow('No update ready to install');
});

test.each([
  [Object.assign(new Error('read ECONNRESET'), { code: 'ECONNRESET' }), { downloadState: 'ready' }],
  [
    new Error('ENOSPC'),
    { downloadState: 'error', error: 'Not enough disk space. Free up space and try again.' },
  ],
])('a ready update meets %s', async (failure, expected) => {
  const { service, feed } = await setUp();
  feed.failure = failure;
  expect(await service.checkForUpdates()).toMatchObject(expected);
});

test('fetches the newer version when the feed has moved on', async () => {
  const { service, feed, updates } = await setUp();
  feed.version = '2.1.0';
  expect(await service.installUpdate()).toEqual({ fired: false, reason: 'stale-manifest-redownload' });
  expect(updates.quitAndInstall).not.toHaveBeenCalled();
  expect(service.getUpdateInfo()).toMatchObject({ latestVersion: '2.1.0', downloadState: 'ready' });
});

test('a failed hand-over leaves no markers behind', async () => {
  const { service, updates } = await setUp();
  updates.quitAndInstall.mockImplementation(() => {
    throw new Error('EACCES');
  });
  await expect(service.installUpdate({ silent: true })).rejects.toThrow();
  expect(service.isUpdating()).toBe(false);
  expect(consumeInstallMarkers()).toEqual({ previousVersion: null, startedAt: null, silent: false });
});

test('an idle install waits for agent work and for the user to be away, and is announced afterwards', async () => {
  const { host, service } = await setUp();
  let busy = true;
  let away = 300;
  const installer = new IdleInstaller(host, service, () => busy);
  installer.replaceSignals({ getAppUptimeSeconds: () => 600, getOstralUnfocusedSeconds: () => away });
  installer.scheduleIdleInstall('2.0.0');

  expect((await installer.poll()).triggered).toBe(false);
  [busy, away] = [false, 299];
  expect((await installer.poll()).triggered).toBe(false);
  away = 300;
  expect((await installer.poll()).triggered).toBe(true);

  const relaunched = createMemoryHost({ version: '2.0.0' });
  verifyPostUpdateVersion(relaunched);
  expect(relaunched.desktop.shownNotifications).toMatchObject([{ title: 'Ostral updated' }]);
});
