import { readFileSync, rmSync } from 'node:fs';
import { appImageOf, startReleaseFeed } from '@ostral/host/electron/release-feed.fixture';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { describe, expect, test } from 'vitest';
import { IdleInstaller } from './idle-installer';
import { consumeInstallMarkers, verifyPostUpdateVersion } from './install-markers';
import { formatUpdateErrorMessage } from './update-errors';
import { UpdateService } from './update-service';

const RUNNING = '1.1.39';

async function setUp() {
  setUpWorkspace();
  const release = await startReleaseFeed(RUNNING);
  const memoryHost = createMemoryHost({ version: RUNNING, platform: 'linux' });
  memoryHost.app.setName('Ostral');
  const host = { ...memoryHost, updates: release.updates };
  const service = new UpdateService(host);
  const settled = async () => {
    await expect
      .poll(() => service.getUpdateInfo().downloadState, { timeout: 10_000 })
      .not.toBe('downloading');
    return service.getUpdateInfo();
  };
  const check = () => service.checkForUpdates().then(settled);
  return {
    ...release,
    host,
    service,
    settled,
    check,
    installed: () => readFileSync(release.appImage, 'utf8'),
  };
}

describe.skipIf(process.platform !== 'linux')('an AppImage and its release feed', () => {
  test('a download stays ready when the connection drops, and is installed at quit', async () => {
    const { feed, check, quit, installed } = await setUp();
    expect(await check()).toMatchObject({ latestVersion: '2.0.0', downloadState: 'ready' });
    feed.dropsConnections = true;
    expect(await check()).toMatchObject({ downloadState: 'ready' });
    quit();
    expect(installed()).toBe(appImageOf('2.0.0'));
  });

  test('a tampered installer is never ready, and never installed', async () => {
    const { feed, service, check, quit, installed } = await setUp();
    feed.tampered = true;
    expect(await check()).toMatchObject({
      downloadState: 'error',
      error: expect.stringContaining('checksum mismatch'),
    });
    await expect(service.installUpdate()).rejects.toThrow('No update ready to install');
    quit();
    expect(installed()).toBe(appImageOf(RUNNING));
  });

  test('fetches the newer version when the feed has moved on', async () => {
    const { feed, service, check, settled, installed } = await setUp();
    await check();
    feed.version = '2.1.0';
    expect(await service.installUpdate()).toEqual({ fired: false, reason: 'stale-manifest-redownload' });
    expect(await settled()).toMatchObject({ latestVersion: '2.1.0', downloadState: 'ready' });
    expect(await service.installUpdate()).toEqual({ fired: true });
    expect(installed()).toBe(appImageOf('2.1.0'));
  });

  test.each([
    ['superseded', '2.1.0'],
    ['withdrawn', RUNNING],
  ])('a download that was %s leaves the application as it is at quit', async (_fate, version) => {
    const { feed, service, check, quit, installed } = await setUp();
    await check();
    feed.version = version;
    await service.checkForUpdates({ autoDownload: false });
    quit();
    expect(installed()).toBe(appImageOf(RUNNING));
  });

  test('an install that fails says so and leaves no markers behind', async () => {
    const { service, check, appImage } = await setUp();
    await check();
    rmSync(appImage);
    await expect(service.installUpdate({ silent: true })).rejects.toThrow('ENOENT');
    expect(service.isUpdating()).toBe(false);
    expect(consumeInstallMarkers()).toEqual({ previousVersion: null, startedAt: null, silent: false });
  });

  test('an idle install waits for agent work and for the user to be away, and is announced afterwards', async () => {
    const { host, service, check, installed } = await setUp();
    await check();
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
    expect(installed()).toBe(appImageOf('2.0.0'));

    const relaunched = createMemoryHost({ version: '2.0.0' });
    verifyPostUpdateVersion(relaunched);
    expect(relaunched.desktop.shownNotifications).toMatchObject([{ title: 'Ostral updated' }]);
  });
});

test.each([
  ['ENOSPC: write', 'linux', 'Not enough disk space. Free up space and try again.'],
  ['Cannot update on a read-only volume', 'darwin', expect.stringContaining('Move Ostral to /Applications')],
  ['Cannot update on a read-only volume', 'linux', 'Cannot update on a read-only volume'],
] as const)('explains "%s" on %s', (message, platform, expected) => {
  expect(formatUpdateErrorMessage(message, platform)).toEqual(expected);
});
