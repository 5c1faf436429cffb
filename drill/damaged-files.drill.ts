import { randomBytes } from 'node:crypto';
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, matchesGlob, relative } from 'node:path';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import { expect } from '../e2e/fixtures';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, messageFor, reciteTags } from './chats';
import { filesUnder } from './files-under';
import { drill } from './ledger';
import { openApp } from './open-app';

interface Place {
  workspaceId: string;
  sessionId: string;
}

type Use = (client: BridgeClient, place: Place) => Promise<unknown>;

const unique = () => `n${randomBytes(4).toString('hex')}`;
const signInAgain: Use = (client) => client.rpc('testControl.seedManagedAuth', { runId: 'drill' });
const addServer =
  (targetScope: 'global' | 'workspace'): Use =>
  async (client, { workspaceId }) => {
    const configText = JSON.stringify({ type: 'http', url: 'http://127.0.0.1:1/mcp' });
    const change = {
      workspaceId,
      targetScope,
      configText,
      key: unique(),
      operation: 'add',
      candidateTrust: 'protocol_verified',
    } as const;
    const { targetFingerprint, reviewFingerprint } = await client.rpc('localMcp.previewInstall', change);
    await client.rpc('localMcp.applyPatch', { ...change, targetFingerprint, reviewFingerprint });
  };

/** A chat whose transcript cannot be read shows only a notice, so the turn is followed by its state alone. */
const continueChat: Use = async (client, { workspaceId, sessionId }) => {
  const state = async () =>
    (await client.resource('sessions', 'list', { workspaceId })).find(({ id }) => id === sessionId)?.runtime
      .sessionState;
  await client.rpc('session.sendMessage', { sessionId, message: messageFor(unique()) });
  for (const next of ['running', 'idle']) await expect.poll(state, { intervals: [20] }).toBe(next);
};

/** A transcript may have grown. Any other file that merely begins the same way was written anew. */
function holds(file: string, damaged: Buffer): boolean {
  const content = readFileSync(file);
  return damaged.equals(file.endsWith('.jsonl') ? content.subarray(0, damaged.length) : content);
}

/**
 * Each file, under the configuration folder, with what makes the application write it: a damaged file is most
 * at risk when it is next saved. Free text such as notes and memory has no form that could be damaged.
 */
const FILES: Record<string, Use> = {
  'config.json': (client) => client.resource('config', 'update', { key: 'vapiAssistantId', value: unique() }),
  'preferences.json': (client) => client.rpc('auth.capture-name', { name: unique() }),
  'credentials.enc': signInAgain,
  'drafts.json': (client, { sessionId }) => client.rpc('session.setDraft', { sessionId, text: unique() }),
  'mcp.json': addServer('global'),
  'backend/backend.sqlite': signInAgain,
  'backend/master.key': signInAgain,
  'workspaces/*/config.json': (client, { workspaceId }) =>
    client.resource('workspaces', 'update', { workspaceId, key: 'localMcpEnabled', value: true }),
  'workspaces/*/mcp.json': addServer('workspace'),
  'workspaces/*/automations.json': (client, { workspaceId }) =>
    client.resource('automations', 'create', {
      workspaceId,
      input: { name: unique(), prompt: 'Say hello', cron: '0 9 1 1 *', enabled: false },
    }),
  'workspaces/*/labels/config.json': (client, { workspaceId }) =>
    client.resource('labels', 'create', { workspaceId, input: { name: unique() } }),
  'workspaces/*/views.json': async (client, { workspaceId }) =>
    client.resource('views', 'update', {
      workspaceId,
      views: await client.resource('views', 'list', { workspaceId }),
    }),
  'workspaces/*/sessions/*/session.ostral.json': (client, { sessionId }) =>
    client.resource('sessions', 'update', { sessionId, command: { type: 'rename', name: unique() } }),
  'sdk-config/projects/*/*.jsonl': continueChat,
};

const DAMAGES: Record<string, (content: Buffer) => Buffer> = {
  truncated: (content) => content.subarray(0, Math.ceil(content.length / 2)),
  'filled with junk': (content) => randomBytes(content.length),
};

drill.use({ appEnv: { E2E_TEST_SECRET: unique() } });

for (const [damage, applyDamage] of Object.entries(DAMAGES)) {
  drill(`damaged files, ${damage}`, async ({ driver, model, ledger }) => {
    const { configDir, home } = driver;
    reciteTags(model);
    const { app: firstRun, page, workspaceId } = await signIn(driver.launch(), model.url);
    const firstClient = new BridgeClient(page);
    const place = { workspaceId, sessionId: await createChat(firstClient, workspaceId) };
    await chat(firstClient, place.sessionId, 'first');
    for (const use of Object.values(FILES)) await use(firstClient, place);
    await firstRun.quit();
    const intact = join(home, 'intact');
    cpSync(configDir, intact, { recursive: true });

    for (const [pattern, use] of Object.entries(FILES)) {
      await ledger.try(pattern, async () => {
        rmSync(configDir, { recursive: true });
        cpSync(intact, configDir, { recursive: true });
        const path = filesUnder(configDir).find((file) => matchesGlob(relative(configDir, file), pattern));
        if (!path) throw new Error('The application never wrote this file');
        const damaged = applyDamage(readFileSync(path));
        writeFileSync(path, damaged);

        const app = driver.launch();
        let outcome = 'the request is accepted';
        try {
          await use(await openApp(app), place).catch((error) => {
            if (!(error instanceof RefusedRequest)) throw error;
            outcome = `saving is refused ("${error.message}")`;
          });
        } finally {
          await app.quit();
        }
        const keptIn = filesUnder(configDir).find((file) => holds(file, damaged));
        if (!keptIn) throw new Error('The damaged file was overwritten or deleted');
        return `starts, ${outcome}, ${keptIn === path ? 'kept in place' : 'set aside'}`;
      });
    }
  });
}
