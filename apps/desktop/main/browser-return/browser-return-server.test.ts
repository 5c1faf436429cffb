/*
 * Exercises the browser return server over real loopback sockets, with a rival server holding the
 * local MCP callback port. The cases cover the routes, the two ways a taken port is handled, and
 * moving the port with its rollback. Since the server reads its ports from the env object at each
 * call, a test can change them midway.
 */
import { writeFileSync } from 'node:fs';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BrowserReturnServer } from './browser-return-server';
import {
  getDevLocalMcpOAuthCallbackPortsPath,
  readStoredDevLocalMcpOAuthCallbackPorts,
} from './dev-callback-ports';
import { findFreePort } from './loopback';
import type { McpOAuthReturns } from './return-routes';

/**
 * Mimics three outcomes from the query alone: a code completes, an error fails with its own text,
 * and neither means that the return belongs to something else.
 */
const credentialService: McpOAuthReturns['credentialService'] = {
  async completePendingCustomMcpOAuthReturn(url) {
    const query = new URL(url).searchParams;
    if (query.has('code'))
      return { ok: true, target: { workspaceId: 'w', scope: 'global', serverKey: 'git' } };
    const message = query.get('error');
    return {
      ok: false,
      error: message ? 'authorization_failed' : 'not_custom_mcp_oauth',
      message: message ?? '',
    };
  },
};

/** A server whose local MCP callback port is held by another program. */
async function createServer(enableDevOAuthPortManagement: boolean) {
  const rival = await startLoopbackServer((_request, response) => response.end());
  const port = await findFreePort();
  const env = {
    OSTRAL_CONFIG_DIR: tempDir(),
    OSTRAL_APP_RETURN_PORT: `${port}`,
    OSTRAL_LOCAL_MCP_OAUTH_CALLBACK_PORT: `${rival.port}`,
  };
  const server = new BrowserReturnServer(
    {
      windows: { bringToFront: () => true, openWorkspace: vi.fn() },
      getWebHandoffController: () => undefined,
      localMcp: { credentialService, statusService: { clear: vi.fn(), recordOAuthCompletion: vi.fn() } },
      broadcastInvalidation: vi.fn(),
    },
    { env, enableDevOAuthPortManagement },
  );
  // Closing both ends lets go of the ports, even when a test has closed the rival itself.
  onTestFinished(async () => void (await Promise.all([server.stop(), rival.close()])));
  return { server, rival, env, get: (path: string) => fetch(`http://127.0.0.1:${port}${path}`) };
}

// The bare return has neither code nor error and so falls through to the plain 204. A sign-in
// without state is not recognised and gives 404, while a complete one gives 409 because the
// controller is undefined. The script tag must come back escaped.
test.each([
  ['/return', 204, ''],
  ['/auth/callback?code=a', 404, 'Not found'],
  ['/auth/callback?code=a&state=b', 409, 'auth handoff controller not ready'],
  ['/oauth/callback?code=a', 200, 'Custom MCP connected.'],
  ['/callback?error=<script>', 400, '&lt;script&gt;'],
])('answers %s with %i', async (path, status, body) => {
  // With port management on, start resolves in spite of the rival, so the app-return listener can
  // be queried.
  const { server, get } = await createServer(true);
  await server.start();
  const response = await get(path);
  expect([response.status, await response.text()]).toEqual([status, expect.stringContaining(body)]);
});

test('a taken MCP port leaves sign-in working, and is bound once it is free', async () => {
  const { server, rival, get } = await createServer(false);
  expect(await server.ensureAvailable()).toMatchObject({
    ok: false,
    detail: `Local MCP OAuth callback port ${rival.port} is unavailable`,
  });
  // The start has failed as a whole, but the app-return listener was bound first and still
  // answers.
  expect((await get('/health')).status).toBe(204);
  await server.ensureSignInCanReturn();
  await rival.close();
  expect(await server.ensureAvailable()).toEqual({ ok: true });
});

test('a sign-in is refused while another program holds the port that it returns to', async () => {
  const { server, rival, env } = await createServer(false);
  // Points the app-return port at the rival; the server holds this same object and sees the
  // change.
  env.OSTRAL_APP_RETURN_PORT = `${rival.port}`;
  await expect(server.ensureSignInCanReturn()).rejects.toThrow(`Another program uses port ${rival.port}`);
  await rival.close();
  await server.ensureSignInCanReturn();
});

test('a development build moves a taken port, or leaves everything as it was', async () => {
  const { server, rival, env } = await createServer(true);
  const path = getDevLocalMcpOAuthCallbackPortsPath(env);
  await server.start();
  // Text that is not JSON makes the move throw before any variable is changed. The restart that
  // follows meets the rival again, hence the conflict on the old port.
  writeFileSync(path, '{');
  expect(await server.rotateLocalMcpOAuthCallbackPort()).toMatchObject({
    ok: false,
    detail: expect.stringMatching(/^Could not parse /),
  });
  expect(server.getDevOAuthCallbackPortsInspection()).toMatchObject({
    status: 'conflict',
    callbackPort: rival.port,
    address: '127.0.0.1',
  });

  // Valid JSON of another shape reads as null, so the move goes on with the current app-return
  // port and overwrites the file.
  writeFileSync(path, '{}');
  expect(await server.rotateLocalMcpOAuthCallbackPort()).toMatchObject({
    ok: true,
    previousPort: rival.port,
  });
  const callbackPort =
    readStoredDevLocalMcpOAuthCallbackPorts(path)?.localMcpOAuthCallbackPorts.claudeCodeMcp;
  expect(server.getDevOAuthCallbackPortsInspection()).toMatchObject({ status: 'ok', callbackPort });
});
