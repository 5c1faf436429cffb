import { readdirSync, readlinkSync } from 'node:fs';
import { inConfigDir, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { needs } from '@ostral/testkit/needs';
import { expect, test, vi } from 'vitest';
import { withBackend } from '../../launcher/local-backend';
import { Lifecycle } from '../bootstrap/lifecycle';
import { findFreePort } from '../browser-return/loopback';
import { registerResetChannel } from './reset-channel';

useFreshConfigFolder();

function openFiles(): string[] {
  return readdirSync('/proc/self/fd').flatMap((file) => {
    try {
      return readlinkSync(`/proc/self/fd/${file}`);
    } catch {
      // That of the listing itself.
      return [];
    }
  });
}

test('a reset leaves no file of the local backend open', async () => {
  needs('/proc/self/fd');
  vi.stubEnv('OSTRAL_BACKEND_PORT', String(await findFreePort()));
  vi.stubEnv('OSTRAL_APP_RETURN_PORT', String(await findFreePort()));
  const memoryHost = createMemoryHost();
  const { host, getBackendConfig } = withBackend(memoryHost);
  await host.app.whenReady();
  const database = expect.stringContaining(inConfigDir('backend/backend.sqlite'));
  expect(openFiles()).toContainEqual(database);

  registerResetChannel({ host, backend: getBackendConfig(), lifecycle: new Lifecycle() });
  await memoryHost.bridgeFor(1).resetApp();
  expect(memoryHost.state.exitCode).toBe(0);
  expect(readdirSync(inConfigDir())).toEqual([]);
  expect(openFiles()).not.toContainEqual(database);
});
