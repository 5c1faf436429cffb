import { setTimeout as delay } from 'node:timers/promises';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { lastToolResults, SCRIPTED_API_KEY, toolUse } from '@ostral/testkit/scripted-model';
import { getUserErrorMessage } from '../apps/desktop/pages/bridge-client/errors';
import { expect } from '../e2e/fixtures';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, errorsOf, messageFor, reciteTags, runTurn } from './chats';
import { requireClear } from './clear-error';
import { drill } from './ledger';
import { writeMcpConfig } from './mcp-config';
import { FAULTS, type Fault, startRelay } from './relay';
import { startRelayedApp } from './relayed-app';

const PATIENCE_MS = 45_000;
const RECONNECTION = { intervals: [2000], timeout: 20_000 };

// Left to itself, the engine waits and retries for many minutes before it gives the same error.
const IMPATIENT_ENGINE = { API_TIMEOUT_MS: '4000', CLAUDE_CODE_MAX_RETRIES: '1', MCP_TOOL_TIMEOUT: '4000' };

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
    await ledger.try('all of them again', async () => {
      for (const send of Object.values(requests)) await send(`After ${round}`);
      await chat(client, sessionId, `after${round}`);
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
  const sessionId = await createChat(client, workspaceId);
  const check = () => client.rpc('localMcp.checkServer', { ...address, force: true });

  /** Answers what the model was told. A `fault` begins only once the turn has its tools. */
  async function callTool(tag: string, fault?: Fault): Promise<string> {
    let result = '';
    const ended = Promise.withResolvers<void>();
    let outage: Promise<void> | undefined;
    model.script(
      () => {
        if (fault) outage = relay.during(fault, () => ended.promise);
        return toolUse('mcp__notes__list_notes', {});
      },
      (request) => {
        result = lastToolResults(request).join('');
        return 'Done.';
      },
    );
    await runTurn(client, sessionId, messageFor(tag)).finally(ended.resolve);
    await outage;
    return result;
  }

  /** The model reads this error, and puts it into words. */
  async function failedCall(tag: string, fault?: Fault): Promise<string> {
    const result = await callTool(tag, fault);
    if (result === '' || result.includes('Buy milk')) throw new Error(`The model was told "${result}"`);
    return `"${result.split('\n')[0]}"`;
  }

  async function requireWorking(tag: string): Promise<void> {
    const [{ status }, result] = [await check(), await callTool(tag)];
    if (status !== 'connected' || !result.includes('Buy milk')) throw new Error(`${status}; "${result}"`);
  }

  await requireWorking('before');
  for (const [round, fault] of FAULTS.entries()) {
    await relay.during(fault, async () => {
      await ledger.try(`a tool call, server ${fault}`, () => failedCall(`during${round}`));
      await ledger.try(`a check, server ${fault}`, async () =>
        requireClear((await check()).diagnostic?.message),
      );
    });
    await ledger.try('both again', () => requireWorking(`after${round}`));
    await ledger.try(`a tool call, server ${fault} in mid-turn`, () => failedCall(`midway${round}`, fault));
    await ledger.try('the call again', async () => {
      let tries = 0;
      // After junk the engine drops the connection, and takes a moment to make a new one.
      await expect(() => requireWorking(`again${round}try${++tries}`)).toPass(RECONNECTION);
      return `at try ${tries}`;
    });
  }
  await Promise.all([relay.close(), server.close()]);
});
