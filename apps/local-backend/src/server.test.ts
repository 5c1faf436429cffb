/*
 * Starts whole backends and checks what holds across the server: who is let in, how large an
 * unauthenticated body may be, and what survives a restart, damaged files or a clock set back.
 * Tests that restart a backend pass the same dataDir twice and stop the first one before opening
 * the second.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { get, request } from 'node:http';
import { join } from 'node:path';
import { startEmptyBackend, startSignedInBackend } from '@ostral/testkit/local-backend';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';

/**
 * Uses node:http because fetch does not let a caller set the Host header, which one check below
 * depends on. The body is drained with resume so that the connection is not left waiting.
 */
const statusOf = (url: string, headers: Record<string, string>) =>
  new Promise((resolve) => get(url, { headers }, (answer) => resolve(answer.resume().statusCode)));

test('lets in only the owner, from this machine', async () => {
  const backend = await startSignedInBackend();
  // A second backend with its own keys. Its token is well formed and current, so a refusal shows
  // that the signature matters and not just the shape.
  const stranger = await startSignedInBackend();
  const url = `${backend.url}/api/v1/workspaces`;
  const authorization = `Bearer ${backend.tokens.access_token}`;

  expect(await statusOf(url, { authorization })).toBe(200);
  expect(await statusOf(url, {})).toBe(401);
  expect(await statusOf(url, { authorization: `Bearer ${stranger.tokens.access_token}` })).toBe(401);
  expect(await statusOf(url, { authorization, host: 'rebound.example' })).toBe(403);
  expect(await statusOf(url, { authorization, origin: 'https://site.example' })).toBe(403);
});

test('answers the health probe and swallows telemetry without a token', async () => {
  const { url } = await startEmptyBackend();
  expect((await fetch(`${url}/_health`)).headers.get('x-api-version')).toBe('1.0.0');
  expect((await fetch(`${url}/t/v1/logs`, { method: 'POST', body: 'x' })).status).toBe(200);
});

test.each(['/auth/refresh', '/signin', '/docs/mcp'])(
  '%s takes no large body from a stranger',
  async (path) => {
    const { url } = await startEmptyBackend();
    // Announces 1 GiB, far over the 1 MiB limit for public paths.
    const headers = { 'content-length': String(1024 ** 3) };
    const status = await new Promise((resolve) => {
      const upload = request(url + path, { method: 'POST', headers }, (answer) => {
        resolve(answer.statusCode);
        upload.destroy();
      });
      // Only one byte is ever sent and the request is not ended. The 413 must therefore come from
      // the announced length, before the body has been read.
      upload.write('{');
    });
    expect(status).toBe(413);
  },
);

test('signing out revokes both tokens', async () => {
  const backend = await startSignedInBackend();
  const body = { refresh_token: backend.tokens.refresh_token };
  expect((await backend.send('POST', '/auth/refresh', body)).status).toBe(200);
  await backend.send('POST', '/auth/logout', body);
  // The refresh token that worked two lines earlier is refused now. The next check sends the
  // access token, which has to be refused as well although it has not been used to sign out.
  expect((await backend.send('POST', '/auth/refresh', body)).status).toBe(401);
  expect((await backend.fetch('/api/v1/workspaces')).status).toBe(401);
});

test('keeps workspaces over a restart, and never deletes the last', async () => {
  const dataDir = tempDir();
  const first = await startSignedInBackend({ dataDir });
  // The only workspace cannot be deleted, so the answer is a conflict. The rename below also shows
  // that spaces around a name are trimmed.
  expect((await first.send('DELETE', `/api/v1/workspaces/${first.workspaceId}`)).status).toBe(409);
  await first.send('POST', '/api/v1/workspaces', { name: 'Research' });
  await first.send('PATCH', `/api/v1/workspaces/${first.workspaceId}`, { name: ' Home ' });
  await first.stop();

  const second = await startSignedInBackend({ dataDir });
  expect(await (await second.fetch('/api/v1/workspaces')).json()).toMatchObject([
    { id: first.workspaceId, name: 'Home' },
    { name: 'Research' },
  ]);
});

test('a taken port is an error that says what to do', async () => {
  // Reads the port that the first backend was given and asks for the same one, so the clash does
  // not depend on a fixed number being in use.
  const { url } = await startEmptyBackend();
  await expect(startEmptyBackend({ port: Number(new URL(url).port) })).rejects.toThrow(/OSTRAL_BACKEND_PORT/);
});

test("sets damaged files aside, and starts over with the app's workspaces", async () => {
  const dataDir = tempDir();
  // Fills both files with 2000 bytes that are neither a database nor a key.
  for (const name of ['backend.sqlite', 'master.key']) writeFileSync(join(dataDir, name), 'junk'.repeat(500));
  const workspaces = [{ id: crypto.randomUUID(), name: 'Research' }];
  const backend = await startSignedInBackend({ dataDir, appWorkspaces: () => workspaces });
  expect(await (await backend.fetch('/api/v1/workspaces')).json()).toMatchObject(workspaces);
  // Two matches mean that both damaged files were kept under a new name and not overwritten.
  expect(readdirSync(dataDir).filter((name) => name.includes('.unreadable-'))).toHaveLength(2);
});

test('a workspace that an older copy of the database lacks is listed again', async () => {
  const dataDir = tempDir();
  const first = await startSignedInBackend({ dataDir });
  await first.stop();
  const workspaces = [
    { id: first.workspaceId, name: 'My Workspace' },
    { id: 'ws_0123abcd', name: 'Newer' },
  ];
  // The database knows only the first workspace while the app reports two. The missing one must be
  // added under the app's id, without doubling the one already there.
  const second = await startSignedInBackend({ dataDir, appWorkspaces: () => workspaces });
  expect(await (await second.fetch('/api/v1/workspaces')).json()).toMatchObject(workspaces);
  // An id that the app once gave itself is not the typed form of another.
  expect((await second.send('DELETE', '/api/v1/workspaces/ws_0123abcd')).status).toBe(200);
});

test('a changed task counts as newer after the clock was set back', async () => {
  const backend = await startSignedInBackend();
  async function save(
    method: string,
    path: string,
    body: object,
  ): Promise<{ id: string; updatedAt: string }> {
    const answer = await backend.send(method, path, body);
    return ((await answer.json()) as { data: { id: string; updatedAt: string } }).data;
  }
  const created = await save('POST', '/api/v1/tasks', { workspaceId: backend.workspaceId, title: 'Call' });
  // Sets the clock back by one hour, 3,600,000 ms. Only Date is faked, so timers and network
  // traffic run as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  const changed = await save('PATCH', `/api/v1/tasks/${created.id}`, { title: 'Call the bank' });
  // A time stamp taken straight from the clock would lie an hour before the first one and fail
  // here.
  expect(Date.parse(changed.updatedAt)).toBeGreaterThan(Date.parse(created.updatedAt));
});
