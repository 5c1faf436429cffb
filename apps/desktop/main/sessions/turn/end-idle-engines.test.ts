import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { lastToolResults, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { eventually, startSessionManager } from '../session-manager.fixture';
import { endIdleEngines, KEPT_ENGINES } from './end-idle-engines';

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test('the engines of idle chats end but for the latest ones, and the next message goes on with the chat', async () => {
  const app = await startSessionManager({
    managedCatalog: {
      buildManagedMcpServers: async () => ({
        servers: { notes: stdioNotesServer() },
        slugToProvider: {},
        serverBackendTypes: {},
        selfIdentities: {},
        accountLabels: {},
      }),
      isRetryableManagedCatalogError: () => true,
      fetchIntegrationsCatalog: async () => [],
    },
  });
  const { context } = app.manager;
  async function chat(word: string, ...calls: ReturnType<typeof toolUse>[]) {
    const session = await app.create({ name: word });
    app.model.script([...calls, toolUse('Bash', { command: 'echo "engine $PPID"' })], text('Done.'));
    await app.turn(session, `Remember ${word}`);
    const pid = Number(/engine (\d+)/.exec(lastToolResults(app.model.turns.at(-1)!).join())?.[1]);
    expect(isRunning(pid)).toBe(true);
    return { session, pid };
  }

  const busy = await chat('busy', toolUse('Bash', { command: 'sleep 600', run_in_background: true }));
  const holding = await chat('holding', toolUse('mcp__notes__list_notes', {}));
  const oldest = await chat('quince');
  const latest = [];
  for (let index = 0; index < KEPT_ENGINES; index++) latest.push(await chat(`latest ${index}`));

  endIdleEngines(context);
  expect(oldest.session.agent?.idleSince).toBeDefined();
  endIdleEngines(context, Date.now() + 600_000);
  await eventually(() => expect(isRunning(oldest.pid)).toBe(false));
  expect([busy, holding, ...latest].filter(({ pid }) => !isRunning(pid))).toEqual([]);

  expect(holding.session.agent?.idleSince).toBeUndefined();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(holding.session.agent?.idleSince).toBeDefined();
  vi.useRealTimers();

  await app.turn(oldest.session, 'What was the word?');
  expect(app.model.turns.at(-1)?.raw).toContain('Remember quince');
});
