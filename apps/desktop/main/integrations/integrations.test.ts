import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import { getIntegrationMeta, markIntegrationUsed } from '@ostral/shared/connectors/integration-meta';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from '../ipc/handlers';
import { startSessionManager } from '../sessions/session-manager.fixture';
import { fetchIntegrationsCatalog } from './catalog-fetch';
import { getConnectedAppSetupTitle } from './connected-app-learning';
import { IntegrationService } from './integration-service';
import { createIntegrationsHandler } from './integrations-resource';
import { resolveLocalIdentity } from './local-identity';
import { buildManagedMcpServers, isRetryableManagedCatalogError } from './managed-sources';

test('a connected app is learned from in a chat of its own, and its accounts come and go', async () => {
  // The catalog functions are the real ones, so a chat turn gets its servers from the local
  // backend through the code under test.
  const { manager, model, backend, backendFetch, workspace, settled } = await startSessionManager({
    managedCatalog: { buildManagedMcpServers, isRetryableManagedCatalogError, fetchIntegrationsCatalog },
    markIntegrationUsed,
  });
  const notes = await startLoopbackApp(backend.context.dataDir, {
    slug: 'notion',
    tools: { search: () => 'Roadmap' },
  });
  onTestFinished(notes.close);
  const skill = join(workspace.rootPath, 'skills/learn-from-connected-app');
  mkdirSync(skill, { recursive: true });
  // The skill is in place before the first connect, because connecting is what starts the learning
  // chat.
  writeFileSync(join(skill, 'SKILL.md'), '---\nname: Learn\ndescription: Learns\n---\nLook around.');
  const resolved: IntegrationConnectResolved[] = [];
  const service = new IntegrationService({
    backendFetch,
    sessionManager: manager,
    openUrl: () => Promise.reject(new Error('No sign-in page is needed')),
    broadcastInvalidation: () => {},
    // Events are kept in order of arrival: index 0 belongs to the first connect and index 1 to the
    // repeat with its `sourceId`.
    broadcastConnectResolved: (resolution) => resolved.push(resolution),
  });
  const connect = (sourceId?: string) =>
    service.flow.connect({ workspaceId: workspace.id, id: 'notion', sourceId });

  // The replies are queued before connecting, since the chat that connecting starts uses them up:
  // first the tool call, then the closing text.
  model.script(toolUse('mcp__notion__search', { query: 'me' }), 'Learned.');
  expect(await connect()).toMatchObject({ ok: true, data: { status: 'connected' } });
  // The chat's calls, title and metadata are checked only after its turn has settled, as `connect`
  // answers for the connection alone.
  await settled(1);
  expect(notes.calls).toEqual([{ name: 'search', args: { query: 'me' } }]);
  expect(manager.getSessions().map(({ name }) => name)).toEqual(['Ostral Notion Setup']);
  // `toEqual` on the keys also fixes their order: connecting writes the first, and the tool call
  // in the chat adds the second.
  expect(Object.keys(getIntegrationMeta(workspace.rootPath, 'notion'))).toEqual([
    'connectedAt',
    'lastUsedAt',
  ]);

  expect(JSON.stringify(model.turns.at(-1))).toContain('<sourceSlug>notion</sourceSlug>');

  // The second account appears at the backend first; connecting again under the earlier `sourceId`
  // must then resolve with the same ids.
  backend.addAccount('notion');
  await connect(resolved[0]?.sourceId);
  expect(resolved[1]).toEqual({ ...resolved[0], status: 'connected' });

  // Once the user goes on there, it is a chat like any other, with all apps.
  model.script(toolUse('mcp__notion-2__search', { query: 'plans' }), 'Found.');
  await manager.sendMessage(manager.getSessions()[0]?.id ?? '', 'And in the other account?');
  await settled(2);
  // Both accounts are served by the one loopback app, so its call list now holds the learning
  // chat's search and this one.
  expect(notes.calls).toHaveLength(2);

  // Account index 1 is the one shown as 'notion-2', because the first account carries no number.
  await service.updateLabel({ workspaceId: workspace.id, slug: 'notion', accountIndex: 1, label: 'Work' });
  // This use is what gives 'notion-2' the `lastTestedAt` that its details are expected to show
  // further down.
  markIntegrationUsed(workspace.rootPath, 'notion-2');
  await service.disconnect(workspace.id, 'notion');
  const request = { backendUrl: backend.url, jwt: backend.tokens.access_token, workspaceId: workspace.id };
  const { servers, accountLabels } = await buildManagedMcpServers(request);
  // The account that is left keeps the name 'notion-2' and does not move up to 'notion', so its
  // label and metadata still fit.
  expect([Object.keys(servers), accountLabels]).toEqual([['notion-2'], { 'notion-2': 'Work' }]);
  expect((await backend.send('POST', `/mcp/${workspace.id}/notion`, {})).status).toBe(404);
  const details = createIntegrationsHandler({ backendFetch });
  // The window id is there because the type of resource parameters demands it; the handler's
  // schema drops it.
  const detail = (id: string) =>
    details.get({ workspaceId: workspace.id, id, [WINDOW_WEB_CONTENTS_ID_PARAM]: 1 });
  // The app still has a connected account, yet the one asked for is gone, so its details must not
  // borrow the state of the other.
  expect(await detail('notion')).toMatchObject({ data: { status: 'available' } });
  expect(await detail('notion-2')).toMatchObject({
    data: { status: 'connected', lastTestedAt: expect.any(Number) },
  });

  // From here on nothing listens at the app's address, so connecting has to come back as a failed
  // response and not as a thrown error.
  await notes.close();
  expect(await connect()).toMatchObject({
    ok: false,
    error: { message: expect.stringContaining('did not answer') },
  });
  // A lone brace is not valid JSON, and the message about the broken file has to reach the caller
  // with the file's name in it.
  writeFileSync(join(backend.context.dataDir, 'connectors.json'), '{');
  expect(await connect()).toMatchObject({
    error: { message: expect.stringMatching(/^Mend .*connectors\.json/) },
  });
  // To sign in again was no leave for another look through the account.
  expect(manager.getSessions()).toHaveLength(1);
});

test("a server gets its own key in place of the owner's token, and refusing it marks the account", async () => {
  // The backend builds the header from the prefix and this variable, which gives 'Bearer secret',
  // the value that the server admits at first.
  const backend = await startSignedInBackend({ env: { NOTES_KEY: 'secret' } });
  const { workspaceId } = backend;
  // `admit` reads this variable on each request, so assigning to it changes the server's mind
  // while the test runs.
  let validKey = 'Bearer secret';
  await backend.connectApp({
    slug: 'notes',
    headers: { Authorization: { variable: 'NOTES_KEY', prefix: 'Bearer ' } },
    admit: ({ authorization }) => authorization === validKey,
  });
  // Fetches the catalog anew on each call, so every check sees the current state of the account.
  const notes = async () => (await fetchIntegrationsCatalog(backend.fetch, workspaceId))[0];

  // The backend goes on sending 'Bearer secret', which no longer matches. The refused request must
  // come before the status check, as it is what marks the account.
  validKey = 'rotated';
  expect((await backend.send('POST', `/mcp/${workspaceId}/notes`, {})).status).toBe(502);
  expect(await notes()).toMatchObject({ status: 'auth_required' });

  validKey = 'Bearer secret';
  // The account is connected again through the backend before the status is read, now that the
  // server admits the key once more.
  await backend.send('POST', '/api/v1/connect', { workspaceId, slug: 'notes' });
  expect(await notes()).toMatchObject({ status: 'connected', connectedAccounts: [{ accountIndex: 0 }] });

  writeFileSync(join(backend.context.dataDir, 'connectors.json'), '{');
  await expect(notes()).rejects.toThrow(/Mend .*connectors\.json/);
});

// A 404 is final after one request, while a 503 is tried until the limit of three attempts is
// reached.
test.each([
  [404, 1],
  [503, 3],
])('a catalog that answers %i is asked %i time(s)', async (status, attempts) => {
  let asked = 0;
  const server = await startLoopbackServer((_request, response) => {
    asked++;
    response.writeHead(status).end();
  });
  onTestFinished(server.close);
  // The delay of 1 ms shortens the waits between attempts, so that the 503 case does not slow the
  // test down.
  const building = buildManagedMcpServers({
    backendUrl: server.url,
    jwt: 't',
    workspaceId: 'w',
    retryDelayMs: 1,
  });
  // The count is read only after the rejection, when no further attempt can follow.
  await expect(building).rejects.toThrow(`Managed catalog fetch failed (${status})`);
  expect(asked).toBe(attempts);
});

test('an app of this machine has no server, and is not there on another system', async () => {
  const app = (slug: string, rest: object) => ({
    slug,
    name: slug,
    backendType: 'local',
    connectedAccounts: [{ id: slug, accountIndex: 0, state: 'connected' }],
    ...rest,
  });
  // One app for each outcome: 'notes' has an account and names no platform, 'mail' has no account,
  // and 'x' has one but belongs to another platform. Only the first may be listed.
  const catalog = [app('notes', {}), app('mail', { connectedAccounts: [] }), app('x', { platform: 'amiga' })];
  const server = await startLoopbackServer(
    (_request, response) => void response.end(JSON.stringify(catalog)),
  );
  onTestFinished(server.close);
  const request = { backendUrl: server.url, jwt: 't', workspaceId: 'w' };
  expect(await buildManagedMcpServers(request)).toMatchObject({ servers: {}, localApps: ['notes'] });
});

test('the list leaves out apps of other systems and puts those in use first', async () => {
  const app = (slug: string, status: string, platform?: string) => ({
    slug,
    name: slug,
    status,
    platform,
    connectedAccounts: [],
  });
  // The one pending app moves to the front, 'b' stays before 'a' because the catalog's order is
  // kept and not sorted by name, and 'x' is dropped although it is connected.
  const catalog = [
    app('b', 'available'),
    app('a', 'available'),
    app('x', 'connected', 'amiga'),
    app('c', 'pending'),
  ];
  const items = await fetchIntegrationsCatalog(async () => Response.json(catalog), 'w');
  expect(items.map(({ id }) => id)).toEqual(['c', 'b', 'a']);
});

// The rows show a leading 'apple' or 'google' and an account number being left out of the title;
// the row with 'Search Console' also goes without the 'Ostral' in front.
test.each([
  ['apple-notes', 'Ostral Notes Setup'],
  ['gmail-2', 'Ostral Gmail Setup'],
  ['google-analytics', 'Ostral Analytics Setup'],
  ['google-search-console', 'Search Console Setup'],
])('the learning chat of %s is called %j', (slug, title) => {
  expect(getConnectedAppSetupTitle(slug)).toBe(title);
});

test('an iMessage account is known by its Apple ID and its numbers, as far as the tools tell', async () => {
  // The fake runner tells the two tools apart by the end of the command's path; whatever is not
  // `defaults` gets the phone numbers.
  const identity = await resolveLocalIdentity('imessage', async (command) => ({
    stdout: command.endsWith('defaults') ? 'AccountID = "ada@example.com";' : '(415) 555-0100, 911',
    stderr: '',
    exitCode: 0,
    timedOut: false,
  }));
  expect(identity).toEqual({
    accountLabel: 'ada@example.com',
    selfIdentifiers: ['ada@example.com', '14155550100'],
  });
  // A runner that rejects counts as empty output from both tools, so the answer is null and
  // nothing is thrown.
  expect(await resolveLocalIdentity('imessage', () => Promise.reject(new Error('ENOENT')))).toBeNull();
});
