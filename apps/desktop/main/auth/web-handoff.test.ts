/*
 * Runs the browser sign-in against a local backend and a real loopback server. startApp wires the
 * controller to both and begins a handoff, so each test starts with one pending claim. One test
 * follows the sign-in page to a working account, and the others send forged callbacks straight to
 * the loopback address.
 */
import { saveConfig } from '@ostral/shared/config/config-file';
import { loadPreferences } from '@ostral/shared/config/preferences';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { startEmptyBackend } from '@ostral/testkit/local-backend';
import { SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BrowserReturnServer } from '../browser-return/browser-return-server';
import { findFreePort } from '../browser-return/loopback';
import { TeamMemorySync } from '../sync/team-memory-sync';
import { createAccount } from './account.fixture';
import { createWebHandoffController } from './web-handoff';

async function startApp() {
  // Backend and return server must agree on the port, so it is chosen before either of them
  // starts.
  const port = await findFreePort();
  const backend = await startEmptyBackend({ appReturnPort: port });
  const account = createAccount(backend.url);
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  const teamMemorySync = new TeamMemorySync(account.backendFetch, vi.fn());
  const emitFailure = vi.fn();
  // Filled by openUrl while startHandoff runs, so it can be read only after that call.
  let signInUrl = '';
  const controller = createWebHandoffController({
    ...account,
    teamMemorySync,
    emitFailure,
    webUrl: backend.url,
    openUrl: async (url) => {
      signInUrl = url;
      backend.noteOpenedUrl(url);
    },
  });
  const server = new BrowserReturnServer(
    {
      windows: { bringToFront: () => true, openWorkspace: vi.fn() },
      getWebHandoffController: () => controller,
      broadcastInvalidation: vi.fn(),
    },
    { env: { OSTRAL_APP_RETURN_PORT: `${port}`, OSTRAL_LOCAL_MCP_OAUTH_CALLBACK_PORT: `${port}` } },
  );
  await server.start();
  onTestFinished(() => {
    teamMemorySync.stop();
    return server.stop();
  });
  await controller.startHandoff();
  // A handoff whose page was opened stays pending, which is why the result cannot be null here.
  const state = controller.inspectPending()!.state;
  const deliver = async (query: string) =>
    (await fetch(`http://127.0.0.1:${port}/auth/callback?${query}`)).text();
  return { ...account, backend, teamMemorySync, emitFailure, signInUrl, state, deliver };
}

test('signing in on the web page leaves a working account, and the callback serves once', async () => {
  const app = await startApp();
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  // Posts the form as the user would. The checks below do not poll, so they rely on the callback
  // having been served when this resolves.
  await fetch(app.signInUrl, {
    method: 'POST',
    headers: { origin: app.backend.url },
    body: new URLSearchParams({ name: 'Ada', apiKey: SCRIPTED_API_KEY, baseUrl: model.url }),
  });
  expect(app.statuses).toEqual([{ authenticated: true, userEmail: 'ada@ostral.localhost' }]);
  expect(getWorkspaces()).toHaveLength(1);
  expect(loadPreferences().name).toBe('Ada');
  expect(app.teamMemorySync.enabled).toBe(true);
  expect(app.emitFailure).not.toHaveBeenCalled();
  // The state is the right one, but the first callback has already used up the claim.
  expect(await app.deliver(`code=again&state=${app.state}`)).toBe('web-handoff: no_pending');
});

// A foreign state is refused before the exchange. With the right state the forged code gets as far
// as the backend, and the exchange fails.
test.each([
  ['state_mismatch', () => 'another'],
  ['exchange_failed', (state: string) => state],
])('a forged callback fails with %s and stores nothing', async (reason, stateFor) => {
  const app = await startApp();
  expect(await app.deliver(`code=forged&state=${stateFor(app.state)}`)).toBe(`web-handoff: ${reason}`);
  expect(app.emitFailure).toHaveBeenCalledExactlyOnceWith({ reason });
  expect(await app.credentialManager.getAuth()).toBeNull();
});
