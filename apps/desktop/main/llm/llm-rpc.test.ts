/*
 * Exercises the RPC methods and the connections resource together, against a configuration folder
 * on disk and a scripted model server. `start` builds both from the same dependencies, so a
 * connection set up through an RPC can be listed, updated or deleted through the resource. The
 * session manager and the broadcasts are spies, which lets the tests check what running chats
 * would be told.
 */
import { existsSync } from 'node:fs';
import type { IpcResponse } from '@ostral/contract/envelope';
import {
  inConfigDir,
  putConfig,
  read,
  useFreshConfigFolder,
} from '@ostral/shared/config/config-folder.fixture';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { apiError, SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { markConnectionAuthFailed } from './auth-failed';
import { createLlmConnectionsHandler } from './llm-connections-resource';
import { createLlmRpcs } from './llm-rpc';

// The tests count on starting without connections: one of them expects an empty list after a
// refused setup.
useFreshConfigFolder();

const fromWindow = { __windowWebContentsId: 1 };

/**
 * Turns a failure envelope into a thrown error, so an unexpected failure ends the test with its
 * message. A refused setup does not throw here, because it arrives as data with `success: false`.
 */
async function data<Data>(response: Promise<IpcResponse<Data>>): Promise<Data> {
  const answer = await response;
  if (!answer.ok) throw new Error(answer.error.message);
  return answer.data;
}

async function start() {
  putConfig();
  // The server gets the key that it should accept; a request with another key is answered with
  // 401.
  const model = await startScriptedModel({ apiKey: SCRIPTED_API_KEY });
  // Registered as soon as the server runs, so it is closed even when the rest of the test fails.
  onTestFinished(() => model.close());
  const sessionManager = {
    reinitializeAuth: vi.fn(async () => {}),
    invalidateAgentsForConnection: vi.fn(),
    leaveConnection: vi.fn(),
  };
  // Managed connections are pointed at the scripted server too, so their requests can be counted.
  const deps = { sessionManager, proxyUrl: model.url, broadcastInvalidation: vi.fn() };
  const rpc = createLlmRpcs(deps);
  const resource = createLlmConnectionsHandler(deps);
  const setup = (params: object) => data(rpc['llm.setup'](params));
  // A complete, valid setup whose fields a test can replace one by one: `{ defaultModel: 'z' }`
  // keeps the three models and breaks only the default.
  const setupCustom = (params = {}) =>
    setup({
      slug: 'custom',
      baseUrl: model.url,
      credential: SCRIPTED_API_KEY,
      models: ['a', 'b', 'c'],
      defaultModel: 'a',
      ...params,
    });
  return { ...deps, model, rpc, resource, setup, setupCustom, list: () => data(resource.list(fromWindow)) };
}

test('a gateway is tried with the model that its connection then runs', async () => {
  const { model, rpc, setup } = await start();
  const key = { apiKey: SCRIPTED_API_KEY, baseUrl: model.url };
  // No models are named, so the RPC has to choose one. The server records it in its first request,
  // which is compared below with the default of the stored connection.
  expect(await data(rpc['llm.testApi'](key))).toEqual({ success: true });
  await setup({ slug: 'anthropic-api-1', baseUrl: model.url, credential: SCRIPTED_API_KEY });
  expect(getLlmConnection('anthropic-api-1')?.defaultModel).toBe(model.requests[0]?.body.model);
});

test('a wrong key is refused; a good one is stored and listed as authenticated', async () => {
  const { model, rpc, setupCustom, list, sessionManager } = await start();
  // Both attempts differ in the key alone, so the key must be what decides between failure and
  // success.
  const tryKey = (apiKey: string) => data(rpc['llm.testApi']({ apiKey, baseUrl: model.url, models: ['a'] }));
  expect(await tryKey('wrong')).toEqual({
    success: false,
    error: expect.stringContaining('Model "a" failed validation: 401'),
  });
  expect(await tryKey(SCRIPTED_API_KEY)).toEqual({ success: true });

  expect(await setupCustom()).toEqual({ success: true });
  // Neither a name nor an auth type was sent, so the setup has derived both. As the only
  // connection it is also the default.
  expect(await list()).toMatchObject([
    {
      name: 'Custom Anthropic-Compatible',
      authType: 'api_key_with_endpoint',
      isAuthenticated: true,
      isDefault: true,
    },
  ]);
  // The key belongs in the credential store and must not appear in the readable configuration.
  expect(read('config.json')).not.toContain(SCRIPTED_API_KEY);
  expect(sessionManager.invalidateAgentsForConnection).toHaveBeenCalledWith('custom', 'llm_connection_setup');
});

test('a key for Anthropic never goes to the address in the environment', async () => {
  const { model, rpc } = await start();
  // The variable points to the scripted server, and no `baseUrl` is sent with the key. Had the
  // variable been followed, the address checked at the end would be that of the server.
  vi.stubEnv('ANTHROPIC_BASE_URL', model.url);
  // Nothing leaves the machine: the replaced `fetch` answers 401 itself and records the address it
  // was called with.
  const fetched = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('{}', { status: 401 }));
  onTestFinished(() => fetched.mockRestore());
  expect(await data(rpc['llm.testApi']({ apiKey: 'wrong' }))).toEqual({
    success: false,
    error: 'Invalid API key',
  });
  expect(String(fetched.mock.calls[0]?.[0])).toBe('https://api.anthropic.com/v1/messages');
});

// Each row spoils one valid setup: a blank name, a default that is not among `a`, `b` and `c`, or
// neither a default nor models to take one from.
test.each([
  [{ name: ' ' }, 'Connection name cannot be empty.'],
  [{ defaultModel: 'z' }, 'Default model "z" is not in the provided model list.'],
  [{ defaultModel: null, models: [] }, 'Default model is required for compatible endpoints.'],
])('a setup with %j stores nothing', async (params, error) => {
  const { setupCustom, list } = await start();
  expect(await setupCustom(params)).toEqual({ success: false, error });
  // The refusal must come before anything is written, or a half-made connection would be listed.
  expect(await list()).toEqual([]);
});

test('templates, the default connection and the way back from a custom endpoint', async () => {
  const { setup, setupCustom } = await start();
  await setup({ slug: 'sail-2' });
  // The long numbers at the end of these slugs must not show up in the names, unlike the 2 of
  // `sail-2`. Both would then be called the same, so the later one is numbered.
  for (const time of ['1766817000123', '1766817000456']) await setup({ slug: `anthropic-api-${time}` });
  await setupCustom();
  await setup({ slug: 'managed-claude' });
  expect(getLlmConnection('sail-2')?.name).toBe('Sail 2');
  expect(getLlmConnection('anthropic-api-1766817000123')?.name).toBe('Anthropic (API Key)');
  expect(getLlmConnection('anthropic-api-1766817000456')?.name).toBe('Anthropic (API Key) 2');
  // Three connections were set up before `custom` and one after it. Among the five it is the only
  // one that was sent with a credential.
  expect(getDefaultLlmConnection()).toBe('custom');
  // An empty address takes the endpoint away: the connection turns back into a plain Anthropic
  // one, and `baseUrl` is absent afterwards instead of empty.
  expect(await setup({ slug: 'custom', baseUrl: '' })).toEqual({ success: true });
  expect(getLlmConnection('custom')).toMatchObject({ providerType: 'anthropic', authType: 'api_key' });
  expect(getLlmConnection('custom')).not.toHaveProperty('baseUrl');
});

test('a new key leaves the chosen model alone', async () => {
  const { setup, resource } = await start();
  const key = { slug: 'anthropic-api-1', baseUrl: '', credential: SCRIPTED_API_KEY };
  await setup(key);
  // Changes the model between two identical setups; the second one must not put the default back.
  await data(resource.update({ ...fromWindow, slug: key.slug, defaultModel: 'claude-sonnet-4-6' }));
  await setup(key);
  expect(getLlmConnection(key.slug)?.defaultModel).toBe('claude-sonnet-4-6');
});

test('a key that cannot be stored leaves the previous one with its own address', async () => {
  const { model, setupCustom } = await start();
  await setupCustom();
  // Fails at the step that stores the key, while the first setup and its key are already in place.
  const storing = vi.spyOn(getCredentialManager(), 'setLlmApiKey').mockRejectedValue(new Error('Disk full'));
  onTestFinished(() => storing.mockRestore());
  expect(await setupCustom({ baseUrl: 'https://other.example' })).toEqual({
    success: false,
    error: 'Disk full',
  });
  // With the new address stored, the old key would be sent to a server it was not meant for.
  expect(getLlmConnection('custom')?.baseUrl).toBe(model.url);
});

test('what was stored is reported as stored, even while the key is missing', async () => {
  const { rpc, resource, setupCustom, sessionManager } = await start();
  await setupCustom();
  // Set after the first setup, so only the update and the change of the default meet the missing
  // key.
  sessionManager.reinitializeAuth.mockRejectedValue(new Error('No key'));
  // `data` throws on a failure envelope, so this line also checks that the update is reported as
  // done.
  await data(resource.update({ ...fromWindow, slug: 'custom', name: 'Renamed' }));
  expect(await data(rpc['llm.setDefault']({ slug: 'custom' }))).toEqual({ success: true });
  expect(getLlmConnection('custom')?.name).toBe('Renamed');
});

test('a new name or default model ends no agent, which may have background tasks', async () => {
  const { resource, setupCustom, sessionManager } = await start();
  await setupCustom();
  // The setup invalidates agents itself, and its call must not count below.
  sessionManager.invalidateAgentsForConnection.mockClear();
  const update = (changes: object) => data(resource.update({ ...fromWindow, slug: 'custom', ...changes }));
  await update({ name: 'Renamed', defaultModel: 'b' });
  expect(sessionManager.invalidateAgentsForConnection).not.toHaveBeenCalled();
  // The list of models is not among the fields that an agent follows live, so this change does
  // reach the agents.
  await update({ models: ['b'] });
  expect(sessionManager.invalidateAgentsForConnection).toHaveBeenCalled();
});

test('the test of a compatible connection stops at the first model that fails', async () => {
  const { model, rpc, setupCustom } = await start();
  await setupCustom();
  // Only model `b` is answered with an error; `undefined` leaves the other requests to the
  // server's normal answer.
  model.intercept(({ body }) =>
    body.model === 'b' ? apiError(400, 'invalid_request_error', 'No tools') : undefined,
  );
  expect(await data(rpc['llm.test']({ slug: 'custom' }))).toMatchObject({
    error: expect.stringMatching(/^Model "b" failed/),
  });
  // `c` is missing because the test stopped at `b`. The list also shows that the setup itself sent
  // no model request.
  expect(model.requests.map(({ body }) => body.model)).toEqual(['a', 'b']);
});

test('context windows are fetched once, and again after an update', async () => {
  const { model, resource, setup, list } = await start();
  // The managed setup below brings no credential of its own, so the sign-in is stored beforehand.
  await getCredentialManager().setAuth({ value: SCRIPTED_API_KEY });
  await setup({ slug: 'managed-claude' });
  await list();
  expect((await list())[0]?.models).toContainEqual(
    expect.objectContaining({ id: 'claude-opus-4-7', contextWindow: 200_000 }),
  );
  // Two lists were made by now, but only the first one asked the server.
  expect(model.seen).toHaveLength(1);
  // Even a mere change of name drops the remembered models, so the next list makes the second
  // request.
  await data(resource.update({ ...fromWindow, slug: 'managed-claude', name: 'Mine' }));
  await list();
  expect(model.seen).toHaveLength(2);
});

test('a rejected key is remembered until the next setup', async () => {
  const { setup, setupCustom, list, broadcastInvalidation } = await start();
  await setupCustom();
  // Forgets the broadcasts of the setup, so the count below starts with the rejection.
  broadcastInvalidation.mockClear();
  // Nobody calls the resource here: the broadcast comes from the listener that it registered when
  // it was created.
  markConnectionAuthFailed('custom');
  expect(broadcastInvalidation).toHaveBeenCalledOnce();
  expect(read('auth-failed.json')).toBe('["custom"]');
  expect(await list()).toMatchObject([
    { isAuthenticated: false, authError: 'API key rejected. Reconnect to update credentials.' },
  ]);
  // Only the slug is sent and no new key, which is enough to lift the mark. No marked slug is left
  // then, so the file is removed.
  await setup({ slug: 'custom' });
  expect(existsSync(inConfigDir('auth-failed.json'))).toBe(false);
});

test('a sign-in counts for as long as its token can be refreshed', async () => {
  const { setup, list } = await start();
  await setup({ slug: 'claude-max', models: [], credential: 'token' });
  // One second in the past, so the token has expired in both rounds. The first round has a refresh
  // token and counts as authenticated, the second has none and does not.
  const expiresAt = Date.now() - 1000;
  for (const refreshToken of ['refresh', undefined]) {
    await getCredentialManager().setLlmOAuth('claude-max', { accessToken: 'token', expiresAt, refreshToken });
    expect(await list()).toMatchObject([{ isAuthenticated: Boolean(refreshToken) }]);
  }
});

test('deleting takes the key along, and spares a managed connection', async () => {
  const { resource, setup, setupCustom } = await start();
  await setupCustom();
  await setup({ slug: 'managed-claude' });
  // Returns the envelope as it is, because `data` would throw on the two refusals expected below.
  const remove = (slug: string) => resource.delete({ ...fromWindow, slug });
  expect(await remove('managed-claude')).toMatchObject({ error: { category: 'permission_denied' } });
  expect(await data(remove('custom'))).toEqual({ success: true });
  expect(await getCredentialManager().getLlmApiKey('custom')).toBeNull();
  // The first deletion has removed the connection, so a second one finds nothing and is refused
  // instead of reporting success again.
  expect(await remove('custom')).toMatchObject({ error: { category: 'resource_not_found' } });
});
