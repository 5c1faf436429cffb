/*
 * Checks with real engine processes which idle chats lose theirs, and that such a chat can still
 * go on. The tests pass a later time to endIdleEngines instead of waiting for a minute.
 */
import { mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { isRunning, watchEngines } from '@ostral/testkit/engines';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectedApps, eventually, startSessionManager } from '../session-manager.fixture';
import { endIdleEngines, KEPT_ENGINES } from './end-idle-engines';

test('the engines of idle chats end but for the latest ones, and the next message goes on with the chat', async () => {
  const engines = watchEngines();
  const app = await startSessionManager({
    managedCatalog: connectedApps({ servers: { notes: stdioNotesServer() } }),
  });
  const { context } = app.manager;
  // On a slow machine a chat is idle for a minute before the others have answered.
  context.stopIdleEngineWatch?.();
  // The engine is taken to be the one that started last, so chats have to be made one after
  // another.
  async function chat(word: string, ...calls: ReturnType<typeof toolUse>[]) {
    const session = await app.create({ name: word });
    if (calls.length > 0) app.model.script(calls);
    await app.turn(session, `Remember ${word}`);
    return { session, engine: engines.at(-1)! };
  }

  // Both are older than the chats below, and are spared for what they hold: a command in the
  // background, and a server that was just used.
  const busy = await chat('busy', toolUse('Bash', { command: 'sleep 600', run_in_background: true }));
  const holding = await chat('holding', toolUse('mcp__notes__list_notes', {}));
  const oldest = await chat('quince');
  const latest = [];
  for (let index = 0; index < KEPT_ENGINES; index++) latest.push(await chat(`latest ${index}`));

  // After 50 of the 60 seconds even the oldest stays, though three later chats already fill
  // KEPT_ENGINES.
  endIdleEngines(context, oldest.session.agent!.idleSince! + 50_000);
  expect(oldest.session.agent?.idleSince).toBeDefined();
  endIdleEngines(context, Date.now() + 600_000);
  await eventually(() => expect(isRunning(oldest.engine)).toBe(false));
  expect([busy, holding, ...latest].filter(({ engine }) => !isRunning(engine))).toEqual([]);

  expect(holding.session.agent?.idleSince).toBeUndefined();
  // Only the date is faked, so real timers and processes run on. An hour later the used server no
  // longer keeps the chat from counting as idle.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(holding.session.agent?.idleSince).toBeDefined();
  vi.useRealTimers();

  await app.turn(oldest.session, 'What was the word?');
  expect(app.model.turns.at(-1)?.raw).toContain('Remember quince');
});

test.runIf(process.platform === 'win32')('an idle chat frees the folder that the user chose', async () => {
  const folder = join(tempDir(), 'project');
  mkdirSync(folder);
  const app = await startSessionManager();
  await app.turn(await app.create({ workingDirectory: folder }), 'Hello');
  expect(() => renameSync(folder, `${folder} 2`)).toThrow();
  // One chat alone would be within KEPT_ENGINES, but an engine in a folder of the user's is not
  // counted among those.
  endIdleEngines(app.manager.context, Date.now() + 600_000);
  await eventually(() => renameSync(folder, `${folder} 2`));
});
