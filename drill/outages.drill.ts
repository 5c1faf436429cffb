import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { SCRIPTED_API_KEY } from '@ostral/testkit/scripted-model';
import { getUserErrorMessage } from '../apps/desktop/pages/bridge-client/errors';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, errorsOf, messageFor, reciteTags, reserveScript, runTurn } from './chats';
import { requireClear } from './clear-error';
import { drill } from './ledger';
import { writeMcpConfig } from './mcp-config';
import { NOTES_REQUEST, notesCalls } from './notes-calls';
import { FAULTS, startRelay } from './relay';
import { startRelayedApp } from './relayed-app';

const PATIENCE_MS = 45_000;

// Left to itself, the engine waits and retries for many minutes before it gives the same error.
const IMPATIENT_ENGINE = {
  API_TIMEOUT_MS: '4000',
  CLAUDE_CODE_MAX_RETRIES: '1',
  MCP_TIMEOUT: '4000',
  MCP_TOOL_TIMEOUT: '4000',
};

async function refusalOf(request: Promise<unknown>): Promise<string> {
  const outcome = await Promise.race([
    request.then(
      () => new Error('The failure passed for a success'),
      (error: unknown) => error,
    ),
    delay(PATIENCE_MS, new Error(`No answer in ${PATIENCE_MS} ms`), { ref: false }),
  ]);
  if (outcome instanceof RefusedRequest) return requireClear(getUserErrorMessage(outcome));
  throw outcome;
}

async function errorOfTurn(client: BridgeClient, sessionId: string, tag: string): Promise<string> {
  return requireClear(errorsOf(await runTurn(client, sessionId, messageFor(tag))).at(-1));
}

drill('outages of the backend', async ({ driver, model, ledger }) => {
  reciteTags(model);
  const modelAccess = { baseUrl: model.url, apiKey: SCRIPTED_API_KEY };
  await using relayed = await startRelayedApp(driver, modelAccess, {
    ...IMPATIENT_ENGINE,
    OSTRAL_TASKS_ALPHA: '1',
  });
  const { client, relay, workspaceId } = relayed;
  const sessionId = await createChat(client, workspaceId);
  const requests: Record<string, (name: string) => Promise<unknown>> = {
    'reading the profile': () => client.resource('profile', 'get', undefined),
    'listing the apps': () => client.resource('integrations', 'list', { workspaceId }),
    'creating a task': (title) => client.resource('tasks', 'create', { workspaceId, title }),
    'renaming the workspace': (value) =>
      client.resource('workspaces', 'update', { workspaceId, key: 'name', value }),
  };

  for (const [round, fault] of FAULTS.entries()) {
    await relay.during(fault, () =>
      Promise.all([
        ledger.try(`chatting, backend ${fault}`, () => errorOfTurn(client, sessionId, `during${round}`)),
        ...Object.entries(requests).map(([what, send]) =>
          ledger.try(`${what}, backend ${fault}`, () => refusalOf(send(`During ${round}`))),
        ),
      ]),
    );
    // All at once, so that none has another's time to recover in.
    await ledger.try('all of them again', async () => {
      await Promise.all([
        chat(client, sessionId, `after${round}`),
        ...Object.values(requests).map((send) => send(`After ${round}`)),
      ]);
    });
  }
});

drill('outages of the model', async ({ driver, model, ledger }) => {
  reciteTags(model);
  const relay = await startRelay(model.url);
  const { page, workspaceId } = await signIn(driver.launch({ env: IMPATIENT_ENGINE }), relay.url);
  const client = new BridgeClient(page);
  const sessionId = await createChat(client, workspaceId);

  for (const [round, fault] of FAULTS.entries()) {
    await ledger.try(`chatting, model ${fault}`, () =>
      relay.during(fault, () => errorOfTurn(client, sessionId, `during${round}`)),
    );
    await ledger.try('chatting again', () => chat(client, sessionId, `after${round}`));
  }
  await relay.close();
});

drill('outages of an MCP server', async ({ driver, model, ledger }) => {
  const server = await startHttpMcpServer();
  const relay = await startRelay(server.url);
  const { page, workspaceId } = await signIn(driver.launch({ env: IMPATIENT_ENGINE }), model.url);
  const client = new BridgeClient(page);
  const address = { workspaceId, scope: 'global', key: 'notes' } as const;
  writeMcpConfig(driver.configDir, { notes: { type: 'http', url: `${relay.url}/mcp` } });
  const calls = notesCalls(client, model, await createChat(client, workspaceId));
  const check = () => client.rpc('localMcp.checkServer', { ...address, force: true });

  await calls.requireAnswer();
  for (const fault of FAULTS) {
    await relay.during(fault, async () => {
      await ledger.try(`a tool call, server ${fault}`, calls.requireFailure);
      await ledger.try(`a check, server ${fault}`, async () =>
        requireClear((await check()).diagnostic?.message),
      );
    });
    await ledger.try('the call again', calls.requireAnswer);
    await ledger.try('the check again', async () => {
      const { status } = await check();
      if (status !== 'connected') throw new Error(status);
    });
    await ledger.try(`a tool call, server ${fault} in mid-turn`, () =>
      calls.requireFailureInMidTurn(relay, fault),
    );
    await ledger.try('the call again', calls.requireAnswer);
  }
  await Promise.all([relay.close(), server.close()]);
});

// Unlike a server of the user's own, an app is not checked before each turn.
drill("outages of a connected app's MCP server", async ({ driver, model, ledger }) => {
  const server = await startHttpMcpServer();
  const relay = await startRelay(server.url);
  const { page, workspaceId } = await signIn(driver.launch({ env: IMPATIENT_ENGINE }), model.url);
  const client = new BridgeClient(page);
  const connectors = [{ slug: 'notes', name: 'Notes', url: `${relay.url}/mcp` }];
  writeFileSync(join(driver.configDir, 'backend/connectors.json'), JSON.stringify({ connectors }));
  reserveScript(model, NOTES_REQUEST);
  await client.rpc('integrations.connect', { workspaceId, id: 'notes' });

  for (const fault of FAULTS) {
    const calls = await relay.during(fault, async () => {
      const begun = notesCalls(client, model, await createChat(client, workspaceId));
      await ledger.try(`a new chat's tool call, app ${fault}`, begun.requireFailure);
      return begun;
    });
    await ledger.try('the call again', calls.requireAnswer);
    await ledger.try(`a tool call, app ${fault} in mid-turn`, () =>
      calls.requireFailureInMidTurn(relay, fault),
    );
    await ledger.try('the call again', calls.requireAnswer);
  }
  await Promise.all([relay.close(), server.close()]);
});
