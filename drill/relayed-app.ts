import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { ModelAccess } from '@ostral/local-backend/account/account-store';
import { startLocalBackend } from '@ostral/local-backend/server';
import type { AppDriver } from '@ostral/testkit/app-driver';
import { openApp } from './open-app';
import { startRelay } from './relay';

/**
 * The application, signed in to a backend in another process that it reaches through a relay. The local backend
 * shares the application's process, where it could be neither stopped nor listened in on.
 */
export async function startRelayedApp(driver: AppDriver, model: ModelAccess, env: Record<string, string>) {
  const testSecret = randomUUID();
  const backend = await startLocalBackend({
    dataDir: join(driver.configDir, 'backend'),
    resourcesDir: join(import.meta.dirname, '../resources'),
    port: 0,
    appReturnPort: driver.ports.appReturn,
    env,
    testSecret,
  });
  const relay = await startRelay(backend.url);
  const app = driver.launch({ env: { ...env, BACKEND_URL: relay.url, E2E_TEST_SECRET: testSecret } });
  const client = await openApp(app);
  const [workspace] = (await client.rpc('testControl.seedManagedAuth', { runId: 'drill' })).workspaces;
  if (!workspace) throw new Error('The sign-in brought no workspace');
  backend.context.accounts.setModelAccess(model);
  return {
    app,
    client,
    backend,
    relay,
    testSecret,
    workspaceId: workspace.id,
    async [Symbol.asyncDispose]() {
      await app.quit();
      await relay.close();
      await backend.stop();
    },
  };
}
