import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test, vi } from 'vitest';
import { Lifecycle } from './lifecycle';
import { handleQuit } from './quit';

test('whoever starts the application again while it ends gets it back', async () => {
  const relaunch = vi.fn();
  const host = createMemoryHost({ relaunch });
  const launchAgain = () => host.appEvents.emit('secondInstance', []);
  handleQuit({ host, lifecycle: new Lifecycle() }, () => undefined);

  host.app.quit();
  launchAgain();

  await expect.poll(() => host.state.exitCode).toBe(0);
  expect(relaunch).toHaveBeenCalledOnce();
});
