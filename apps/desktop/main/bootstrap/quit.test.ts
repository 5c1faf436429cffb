/*
 * Checks what a second request does while a quit is already under way: a new launch brings the
 * application back, and another quit turns to the windows again.
 */
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test, vi } from 'vitest';
import { Lifecycle } from './lifecycle';
import { handleQuit } from './quit';

test('whoever starts the application again while it ends gets it back', async () => {
  const relaunch = vi.fn();
  const host = createMemoryHost({ relaunch });
  const launchAgain = () => host.appEvents.emit('secondInstance', []);
  // No services here, as in a quit that comes before they are built.
  handleQuit({ host, lifecycle: new Lifecycle() }, () => undefined);

  host.app.quit();
  // Has to follow the quit, since a launch counts as a wish to return only while the application
  // is quitting.
  launchAgain();

  await expect.poll(() => host.state.exitCode).toBe(0);
  expect(relaunch).toHaveBeenCalledOnce();
});

test('whoever quits again asks the windows again, which may be waiting for something', async () => {
  const host = createMemoryHost();
  // Never resolves, which keeps the first quit at the closing of the windows when the second one
  // comes.
  const closeAll = vi.fn(() => new Promise<void>(() => {}));
  const services = {
    idleInstaller: { stop() {} },
    updateService: { persistAutoInstallOnQuitMarkers() {} },
    windowManager: { hasWindows: () => false, closeAll },
  } as unknown as ReturnType<Parameters<typeof handleQuit>[1]>;
  handleQuit({ host, lifecycle: new Lifecycle() }, () => services);
  host.app.quit();
  host.app.quit();
  expect(closeAll).toHaveBeenCalledTimes(2);
});
