/*
 * Runs the start of an agent ahead of a chat's first message through a session manager, with the
 * engine processes watched from outside. startApp installs a SessionStart hook that writes to a
 * log, and openChat creates a chat, starts its spare and waits for the log to grow, so a test goes
 * on only once that engine has started. The tests then send messages, change settings, kill the
 * engine or end its chat, and judge by the engine list, the process state and the requests the
 * model received.
 */
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { isRunning, watchEngines } from '@ostral/testkit/engines';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { serveMcp } from '@ostral/testkit/mcp-servers/http-server';
import { createNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { getMemoryIndexPath } from '../../memory/memory-index';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { destroyManagedAgents } from '../connections/agent-credentials';
import { connectedApps, eventually, startSessionManager } from '../session-manager.fixture';
import type { SessionServices } from '../session-services';
import { startSpareAgent } from './start-spare-agent';

function put(path: string, content: string | object): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
}

async function startApp(services?: Partial<SessionServices>) {
  const engines = watchEngines();
  const app = await startSessionManager(services);
  const log = join(getConfigDir(), 'started');
  // Each engine that starts appends one line, so the number of lines in the file is the number of
  // starts.
  const hooks = [{ type: 'command', command: `echo one >> '${log}'` }];
  put(join(app.workspace.rootPath, 'hooks', 'hooks.json'), { hooks: { SessionStart: [{ hooks }] } });

  async function openChat() {
    // Taken before the new start: with two engines seen so far, the log has to reach exactly three
    // lines, and a fourth would fail the check as well.
    const before = engines.length;
    const session = await app.create({ name: 'Named, so that no engine is started for a title' });
    await startSpareAgent(app.manager.context, session.id);
    await eventually(() => expect(readFileSync(log, 'utf8')).toBe('one\n'.repeat(before + 1)));
    const engine = engines.at(-1)!;
    return { session, engine, ended: () => eventually(() => expect(isRunning(engine)).toBe(false)) };
  }
  return { app, engines, openChat };
}

test('a spare commits its chat to nothing, and answers the first message', async () => {
  const { app, engines, openChat } = await startApp();
  const { session, engine } = await openChat();
  expect(session).toMatchObject({ agent: null, connectionBinding: { kind: 'inherited' } });
  expect(localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId).toBeUndefined();
  // The engine is up by now, yet nothing has been asked of the model.
  expect(app.model.requests).toEqual([]);
  // The first engine ever writes this itself, which is no reason to replace it.
  await eventually(() => expect(existsSync(getMemoryIndexPath())).toBe(true));

  await app.turn(session, 'Hello');
  await openChat();
  await app.turn(session, 'Again');
  expect(app.model.turns.at(-1)?.raw).toContain('Hello');
  // One engine for each of the two chats. Neither message of the first chat started another, and
  // opening the second chat did not end the engine that the first had already taken into use.
  expect(engines).toHaveLength(2);
  expect(isRunning(engine)).toBe(true);
});

test('what changed while the first message was written reaches the model', async () => {
  const { app, openChat } = await startApp();
  put(getMemoryIndexPath(), '- Likes tea\n');
  const skill = '---\nname: Brew\ndescription: Brews oolong\n---\nBoil water.';
  // Each key is a text that must turn up in the raw model request once its change is made. The
  // change comes after the spare has started, so a turn answered from the spare's launch input
  // would lack it.
  const changes = {
    Zenobia: () => put(join(getConfigDir(), 'preferences.json'), { name: 'Zenobia' }),
    oolong: () => put(join(app.workspace.rootPath, 'skills', 'brew', 'SKILL.md'), skill),
    marzipan: () => appendFileSync(getMemoryIndexPath(), '- Dislikes marzipan'),
    '"model":"claude-sonnet-4-6"': (session: { model?: string }) => {
      session.model = 'claude-sonnet-4-6';
    },
  };
  for (const [sign, change] of Object.entries(changes)) {
    const { session, ended } = await openChat();
    change(session);
    await app.turn(session, 'Hello');
    expect(app.model.turns.at(-1)?.raw).toContain(sign);
    // The spare was launched from input that no longer holds, so its process has to end.
    await ended();
  }
});

test('a server that turned the spare away is tried again for the first message', async () => {
  let isUp = false;
  const server = await startLoopbackServer((request, response) => {
    if (isUp) void serveMcp(createNotesServer(), request, response);
    else response.writeHead(400).end();
  });
  onTestFinished(() => server.close());
  const { app, openChat } = await startApp({
    managedCatalog: connectedApps({ servers: { notes: { type: 'http', url: `${server.url}/mcp` } } }),
  });
  // Set before the chat is opened, because the spare's agent can be reached only through the
  // argument of this call.
  const fill = vi.spyOn(app.manager.context.spareAgent, 'fill');
  const { session } = await openChat();
  // Waits until the spare has recorded the failure. If the server came up earlier, the first
  // attempt might succeed and the test would show nothing about a second one.
  await eventually(async () =>
    expect(await fill.mock.lastCall?.[0].agent.getMcpServerStatuses()).toContainEqual(
      expect.objectContaining({ name: 'notes', status: 'failed' }),
    ),
  );

  isUp = true;
  await app.turn(session, 'Hello');
  expect(app.model.turns.at(-1)?.raw).toContain('list_notes');
});

test('a spare that died is replaced without a word', async () => {
  const { app, openChat } = await startApp();
  const { session, engine, ended } = await openChat();
  // SIGKILL cannot be caught, so the engine gets no chance to report its end.
  engine.kill('SIGKILL');
  await ended();
  await app.turn(session, 'Hello');
  // Exactly one turn: the message was neither lost with the dead engine nor sent twice.
  expect(app.model.turns).toHaveLength(1);
});

test('a spare ends with the next new chat, its own chat, the sign-in and the application', async () => {
  const { app, openChat } = await startApp();
  const replaced = await openChat();
  // Opening this chat is what ends the spare of the chat before it; that end is awaited in the
  // last line.
  const deleted = await openChat();
  await app.manager.deleteSession(deleted.session.id);
  await deleted.ended();
  const signedOut = await openChat();
  await destroyManagedAgents(app.manager.context);
  await signedOut.ended();
  const last = await openChat();
  app.manager.cleanup();
  await Promise.all([replaced.ended(), last.ended()]);
});
