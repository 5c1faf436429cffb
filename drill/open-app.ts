import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { expect } from '@playwright/test';

/** Waits until the first window offers something to do and the sessions are loaded. */
export async function openApp(app: RunningApp): Promise<BridgeClient> {
  const client = new BridgeClient(await app.window());
  await expect(client.page.getByRole('button').first()).toBeVisible();
  await client.resource('sessions', 'list', {});
  return client;
}
