import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { relative } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { AppDriver } from '@ostral/testkit/app-driver';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { apiError, SCRIPTED_API_KEY, toolUse } from '@ostral/testkit/scripted-model';
import { unzipSync } from 'fflate';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, messageFor, reciteTags, runTurn } from './chats';
import { filesUnder } from './files-under';
import { drill, type Ledger } from './ledger';
import { requireNoProcessLeft } from './leftover-processes';
import { writeMcpConfig } from './mcp-config';
import { startRelayedApp } from './relayed-app';

type Place = [name: string, content: Buffer];

const mark = (prefix = '') => `${prefix}marked${randomBytes(16).toString('hex')}`;

function unpack([name, content]: Place): Place[] {
  const magic = content.toString('hex', 0, 4);
  if (magic.startsWith('1f8b08')) return [[name, gunzipSync(content)]];
  if (magic !== '504b0304') return [[name, content]];
  return Object.entries(unzipSync(content)).map(([entry, bytes]) => [`${name}/${entry}`, Buffer.from(bytes)]);
}

/** Every file of the home, logs and backups included, and all that the application and its pages printed. */
function placesOf({ home, runs }: AppDriver): Place[] {
  return [
    ...filesUnder(home).map((path): Place => [relative(home, path), readFileSync(path)]),
    [
      'the console',
      Buffer.from(runs.flatMap(({ output, pageErrors }) => [output, ...pageErrors]).join('\n')),
    ],
  ];
}

async function search(
  ledger: Ledger,
  secrets: Record<string, string | undefined>,
  packed: Place[],
): Promise<void> {
  const places = packed.flatMap(unpack);
  for (const [name, secret] of Object.entries(secrets)) {
    await ledger.try(`looking for ${name}`, async () => {
      if (!secret) throw new Error('It was never used');
      const forms = [secret, btoa(secret), Buffer.from(secret, 'utf16le')];
      const found = places.filter(([, content]) => forms.some((form) => content.includes(form)));
      if (found.length > 0) throw new Error(`Found in ${found.map(([place]) => place).join(', ')}`);
      return `in none of ${places.length} places`;
    });
  }
}

drill('secrets of the sign-in form', async ({ driver, model, ledger }) => {
  reciteTags(model);
  const { app, page, workspaceId } = await signIn(driver.launch(), model.url);
  const client = new BridgeClient(page);
  await chat(client, await createChat(client, workspaceId), 'hello');
  // Killed, so that journals and temporary files are searched too.
  await app.kill();
  await requireNoProcessLeft(driver.home);
  await search(ledger, { "the model's key": SCRIPTED_API_KEY }, placesOf(driver));
});

drill('secrets of connections, servers and apps', async ({ driver, model, ledger }) => {
  const [modelKey, connectionKey, mcpKey, appKey] = [
    mark('sk-ant-api03-'),
    mark('sk-ant-api03-'),
    mark(),
    mark(),
  ];
  await using relayed = await startRelayedApp(
    driver,
    { baseUrl: model.url, apiKey: modelKey },
    { OSTRAL_DISABLE_TELEMETRY: '', DRILL_APP_KEY: appKey },
  );
  const { app, client, backend, relay, workspaceId } = relayed;
  const sessionId = await createChat(client, workspaceId);
  const unset = { API_KEY: '$UNSET' };
  writeMcpConfig(driver.configDir, {
    notes: stdioNotesServer(unset),
    crashing: stdioNotesServer(unset, 'crash', 'API_KEY'),
  });

  async function storeMcpKey(key: string): Promise<void> {
    const { servers } = await client.rpc('localMcp.listConfigured', { workspaceId });
    const configFingerprint = servers.find((server) => server.key === key)?.configFingerprint ?? '';
    const slot = { workspaceId, targetScope: 'global', key, slot: 'env.API_KEY' } as const;
    await client.rpc('localMcp.storeCredential', {
      ...slot,
      configFingerprint,
      value: mcpKey,
      verifyConnection: true,
    });
  }

  await ledger.try('a key for an MCP server, and a tool call', async () => {
    await storeMcpKey('notes');
    model.script(toolUse('mcp__notes__check_env', { name: 'API_KEY' }));
    await runTurn(client, sessionId, messageFor('mcp'));
    if (!model.turns.at(-1)?.raw.includes(`has ${mcpKey.length} characters`))
      throw new Error('The server got no key');
  });
  await ledger.try('an MCP server that prints its key and crashes', async () => {
    await storeMcpKey('crashing').catch((error) => {
      if (!(error instanceof RefusedRequest) || error.message.includes(mcpKey)) throw error;
    });
    await runTurn(client, sessionId, messageFor('crash'));
  });
  await ledger.try('connecting an app', async () => {
    const connected = await startLoopbackApp(backend.context.dataDir, {
      slug: 'calendar',
      headers: { Authorization: { prefix: 'Bearer ', variable: 'DRILL_APP_KEY' } },
      admit: ({ authorization }) => authorization === `Bearer ${appKey}`,
    });
    await client.rpc('integrations.connect', { workspaceId, id: 'calendar' }).finally(connected.close);
  });
  await ledger.try('renewing the sign-in', async () => {
    await client.rpc('testControl.expireManagedAuth', undefined);
    await client.resource('profile', 'get', undefined);
  });
  await ledger.try("a connection with the user's own key, tested, used and refused", async () => {
    const endpoint = { baseUrl: model.url, models: ['claude-sonnet-4-6'] };
    await client.rpc('llm.testApi', { ...endpoint, apiKey: connectionKey });
    await client.rpc('llm.setup', {
      ...endpoint,
      slug: 'anthropic-api',
      credential: connectionKey,
      defaultModel: endpoint.models[0],
    });
    await client.rpc('llm.setDefault', { slug: 'anthropic-api' });
    const ownChat = await createChat(client, workspaceId);
    await runTurn(client, ownChat, messageFor('own'));
    if (!JSON.stringify(model.turns.map(({ headers }) => headers)).includes(connectionKey))
      throw new Error('The key was not used');
    const accept = model.intercept(() => apiError(403, 'permission_error', 'This key may not do that'));
    await runTurn(client, ownChat, messageFor('refused')).finally(accept);
  });
  await ledger.try('a bug report', async () => {
    await client.rpc('session.submitBugReport', { sessionId, description: 'A drill' });
  });
  await ledger.try('signing out', () => client.rpc('auth.logout', undefined));
  await app.quit();

  const sentTo = (path: string) => relay.seen.filter((request) => request.path.startsWith(path));
  const refreshTokenOf = (path: string) => JSON.parse(String(sentTo(path)[0]?.body ?? '{}')).refresh_token;
  const tokens = sentTo('/api/').flatMap(
    ({ headers }) => headers.authorization?.replace('Bearer ', '') ?? [],
  );
  const spans = sentTo('/t/').map(({ path, body }): Place => [`the telemetry sent to ${path}`, body]);
  await ledger.try('collecting spans', async () => {
    if (spans.length === 0) throw new Error('None were exported');
  });
  const secrets = {
    "the backend's model key": modelKey,
    "the connection's key": connectionKey,
    "the MCP server's key": mcpKey,
    "the app's key": appKey,
    'the first access token': tokens[0],
    'the last access token': tokens.at(-1),
    'the first refresh token': refreshTokenOf('/auth/refresh'),
    'the last refresh token': refreshTokenOf('/auth/logout'),
    'the test secret': relayed.testSecret,
  };
  await search(ledger, secrets, [...placesOf(driver), ...spans]);
});
