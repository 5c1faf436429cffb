/*
 * Runs the update service against a local release feed and a real AppImage file, whose content
 * shows which version is installed. setUp joins the feed's updater to an in-memory host and
 * registers the quit handling, so that quit can install a waiting download. The tests change the
 * feed, the file or the signals between the steps and then compare the state the service reports
 * with the file on disk. The last test covers the error texts alone and runs on every platform.
 */
import { EventEmitter } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { appImageOf, startReleaseFeed } from '@ostral/host/electron/release-feed.fixture';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { describe, expect, test, vi } from 'vitest';
import { Lifecycle } from '../bootstrap/lifecycle';
import { handleQuit } from '../bootstrap/quit';
import { setUpWindows } from '../window/windows.fixture';
import { IdleInstaller } from './idle-installer';
import { consumeInstallMarkers, verifyPostUpdateVersion } from './install-markers';
import { formatUpdateErrorMessage } from './update-errors';
import { UpdateService } from './update-service';

const RUNNING = '1.1.39';

async function setUp(macUpdater?: EventEmitter) {
  setUpWorkspace();
  const release = await startReleaseFeed(RUNNING, macUpdater);
  const memoryHost = createMemoryHost({ version: RUNNING, platform: 'linux' });
  memoryHost.app.setName('Ostral');
  // Everything but the updater stays in memory, so dialogs, notifications and the exit code can be
  // read back.
  const host = { ...memoryHost, updates: release.updates };
  const service = new UpdateService(host);
  const idleInstaller = new IdleInstaller(host, service, () => false);
  const { windowManager, contexts, open } = setUpWindows(host);
  const lifecycle = new Lifecycle();
  handleQuit({ host, lifecycle }, () => ({
    idleInstaller,
    updateService: service,
    windowManager,
    workspaceContextController: contexts,
  }));
  // A check can resolve while its download is still running, so this waits until the state is no
  // longer downloading.
  const settled = async () => {
    await expect.poll(() => service.getUpdateInfo().downloadState).not.toBe('downloading');
    return service.getUpdateInfo();
  };
  const check = () => service.checkForUpdates().then(settled);
  return {
    ...release,
    host,
    lifecycle,
    open,
    service,
    settled,
    check,
    // Read anew on each call, because an install replaces the file.
    installed: () => readFileSync(release.appImage, 'utf8'),
  };
}

describe.skipIf(process.platform !== 'linux')('an AppImage and its release feed', () => {
  test('a download stays ready when the connection drops, and is installed at quit', async () => {
    const { feed, check, quit, installed } = await setUp();
    expect(await check()).toMatchObject({ latestVersion: '2.0.0', downloadState: 'ready' });
    // The second check fails to reach the feed, which must not cost the download that is already
    // there.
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
    // Having nothing ready is an error for the caller, unlike an install that was merely put off,
    // which returns fired: false.
    await expect(service.installUpdate()).rejects.toThrow('No update ready to install');
    quit();
    expect(installed()).toBe(appImageOf(RUNNING));
  });

  test('an update is ready once macOS has taken it, and never while macOS refuses it', async () => {
    const macUpdater = new EventEmitter();
    const { service, settled } = await setUp(macUpdater);
    const whenReady = vi.fn();
    service.on('ready', whenReady);
    async function checkUntilMacOs(answer: 'error' | 'update-downloaded') {
      await service.checkForUpdates();
      // Exactly one listener means that the service waits for the answer of macOS. Two would mean
      // that the second check below began another preparation.
      const isPreparing = () => macUpdater.listenerCount('update-downloaded') === 1;
      await expect.poll(isPreparing).toBe(true);
      await service.checkForUpdates();
      // Both answers carry the error object, but it matters only for the error event.
      macUpdater.emit(answer, new Error('Its signature is not valid'));
      const info = await settled();
      expect(isPreparing()).toBe(false);
      return info;
    }
    // Runs twice to show that a refusal leaves the service able to prepare the update again.
    for (let time = 0; time < 2; time++)
      expect(await checkUntilMacOs('error')).toMatchObject({
        downloadState: 'error',
        error: 'Its signature is not valid',
      });
    expect(whenReady).not.toHaveBeenCalled();
    expect(await checkUntilMacOs('update-downloaded')).toMatchObject({ downloadState: 'ready' });
  });

  test('fetches the newer version when the feed has moved on', async () => {
    const { feed, service, check, settled, installed } = await setUp();
    await check();
    feed.version = '2.1.0';
    // The install looks at the feed once more, finds 2.1.0 instead of the downloaded 2.0.0 and
    // fetches that first. The second call then installs it.
    expect(await service.installUpdate()).toEqual({ fired: false, reason: 'stale-manifest-redownload' });
    expect(await settled()).toMatchObject({ latestVersion: '2.1.0', downloadState: 'ready' });
    expect(await service.installUpdate()).toEqual({ fired: true });
    await expect.poll(installed).toBe(appImageOf('2.1.0'));
  });

  test.each([
    ['superseded', '2.1.0'],
    ['withdrawn', RUNNING],
  ])('a download that was %s leaves the application as it is at quit', async (_fate, version) => {
    const { feed, service, check, quit, installed } = await setUp();
    await check();
    feed.version = version;
    // Without the automatic download the newer version is only noted. The 2.0.0 on disk is now
    // outdated or withdrawn, and quitting must not install it.
    await service.checkForUpdates({ autoDownload: false });
    quit();
    expect(installed()).toBe(appImageOf(RUNNING));
  });

  test('a download that something deleted costs no application at quit, and is fetched again', async () => {
    const { service, check, settled, quit, installed } = await setUp();
    await check();
    // Takes the finished download away while the service still believes it to be ready.
    rmSync(join(homedir(), '.cache'), { recursive: true });
    quit();
    expect(installed()).toBe(appImageOf(RUNNING));
    // Here the loss is noticed, so nothing fires and a new download starts, which the next lines
    // wait for and install.
    expect(await service.installUpdate()).toMatchObject({ fired: false });
    expect(await settled()).toMatchObject({ downloadState: 'ready' });
    await service.installUpdate();
    await expect.poll(installed).toBe(appImageOf('2.0.0'));
  });

  test('an update first ends everything, and no window can refuse it', async () => {
    const { host, lifecycle, service, check, open, installed } = await setUp();
    const steps: string[] = [];
    // Notes with each step whether the old file was still in place, which proves that the step ran
    // before the replacement.
    const note = (step: string) =>
      void steps.push(`${step}, ${installed() === appImageOf(RUNNING) ? 'old' : 'new'}`);
    lifecycle.add({ name: 'work', flush: () => note('flush'), stop: () => note('stop') });
    host.app.releaseSingleInstanceLock = async () => note('unlock');
    const window = open({ workspaceId: 'w1' });
    // A window can normally hold up its closing this way. The update has to destroy it all the
    // same.
    window.on('closeRequested', (event) => event.preventDefault());
    await check();

    await service.installUpdate();

    await expect.poll(installed).toBe(appImageOf('2.0.0'));
    expect(window.destroyed).toBe(true);
    // Work is flushed before and again after the stop, and the instance lock is released last, all
    // while the old version is still on disk.
    expect(steps).toEqual(['flush, old', 'stop, old', 'flush, old', 'unlock, old']);
  });

  test('an installer that does not start is explained before the application ends', async () => {
    const { host, service, check, appImage } = await setUp();
    await check();
    // Without the AppImage the installer has nothing to start from, so the install fails after the
    // application has begun to end.
    rmSync(appImage);
    await service.installUpdate({ silent: true });
    await expect.poll(() => host.state.exitCode).toBe(1);
    expect(host.desktop.shownDialogs).toMatchObject([{ detail: expect.stringContaining('is not there') }]);
    // The version stays stored for the next launch, but the silent mark reads false although the
    // install was silent.
    expect(consumeInstallMarkers()).toMatchObject({ previousVersion: RUNNING, silent: false });
  });

  test('a waiting update is not prepared again, and a copy that cannot replace itself says so', async () => {
    const { updates, service, check } = await setUp();
    let prepared = 0;
    updates.on('downloaded', () => void prepared++);
    await check();
    await check();
    expect(prepared).toBe(1);
    // The variable names the running AppImage. Without it the copy cannot tell which file to
    // replace, and the check reports that as an error.
    vi.stubEnv('APPIMAGE', undefined);
    expect(await service.checkForUpdates()).toMatchObject({
      error: expect.stringContaining('does not update itself'),
    });
  });

  test('an idle install waits for agent work and for the user to be away, and is announced afterwards', async () => {
    const { host, service, check, installed } = await setUp();
    await check();
    let busy = true;
    let away = 300;
    const installer = new IdleInstaller(host, service, () => busy);
    // 600 and 300 are the exact minimums, so the poll that succeeds also proves that both bounds
    // are inclusive. The closure reads away anew at each call.
    installer.replaceSignals({ getAppUptimeSeconds: () => 600, getOstralUnfocusedSeconds: () => away });
    installer.scheduleIdleInstall('2.0.0');

    expect((await installer.poll()).triggered).toBe(false);
    // The agents are done, but one second without focus is still missing.
    [busy, away] = [false, 299];
    expect((await installer.poll()).triggered).toBe(false);
    away = 300;
    // The poll takes its snapshot before it first waits, so it decides with 300. The user is back
    // before mayQuit asks again, and the install does not fire.
    const checked = installer.poll();
    away = 0;
    expect((await checked).triggered).toBe(false);
    away = 300;
    // Succeeds without a new schedule, because the attempt that did not fire kept the old one.
    expect((await installer.poll()).triggered).toBe(true);
    await expect.poll(installed).toBe(appImageOf('2.0.0'));

    // Plays the next launch: it runs 2.0.0, finds 1.1.39 stored with the silent mark and therefore
    // shows the notification.
    const relaunched = createMemoryHost({ version: '2.0.0' });
    verifyPostUpdateVersion(relaunched);
    expect(relaunched.desktop.shownNotifications).toMatchObject([{ title: 'Ostral updated' }]);
  });
});

// The same read-only message appears for two platforms, since only macOS has advice for it.
test.each([
  ['ENOSPC: write', 'linux', 'Not enough disk space. Free up space and try again.'],
  ['Cannot update on a read-only volume', 'darwin', expect.stringContaining('Move Ostral to /Applications')],
  ['Cannot update on a read-only volume', 'linux', 'Cannot update on a read-only volume'],
] as const)('explains "%s" on %s', (message, platform, expected) => {
  expect(formatUpdateErrorMessage(message, platform)).toEqual(expected);
});
